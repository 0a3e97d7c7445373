/*
 * Turns a program's text into a function class and, if wanted, compares it with C++. The
 * constructor prepares the namespace handler and the passes from the global scope. compile()
 * parses the text into a syntax tree and sends that through the passes in a fixed order. Errors
 * travel as exceptions up to compileToFunctionClass, which makes the stored result of them. The
 * two variants for C++ wrap this same path and let a CppText listen meanwhile.
 */
#include "snex/runtime/Compiler.h"

#include "snex/library/SnexObjectDatabase.h"
#include "snex/optimise/OptimizationPassFactory.h"
#include "snex/parse/BlockParser.h"
#include "snex/runtime/CppText.h"
#include "snex/runtime/GlobalScope.h"
#include "snex/types/SpanType.h"

namespace snex::jit
{

Compiler::Compiler (GlobalScope& global) : compiler (handler, global)
{
    // The root namespace stays open until the constructor ends, so the object classes below are
    // added in it as well as float4.
    const NamespaceHandler::ScopedNamespace root (handler, NamespacedIdentifier());

    ComplexType::Ptr float4 (new SpanType (Types::Float, 4));
    float4->finaliseAlignment();
    float4->setAlias (NamespacedIdentifier ("float4"));
    handler.registerComplexType (float4);

    for (const auto& id : global.getOptimizationPasses())
        if (auto pass = OptimizationPassFactory::createPass (id))
            compiler.addOptimizationPass (std::move (pass));

    for (const auto* const c : global.getObjectClasses())
        handler.addSymbol (c->classSymbol, TypeDescriptor (Types::Pointer, true), SymbolKind::StaticClass);
}

Compiler::~Compiler() = default;

void Compiler::setDebugHandler (DebugHandler* debugHandler)
{
    compiler.debugHandler = debugHandler;
    compiler.globalScope.addDebugHandler (debugHandler);
}

JitCompiledFunctionClass::Ptr Compiler::compileToFunctionClass (const juce::String& code, std::vector<CompilerWarning>& differences)
{
    CppText text;
    // The compiler holds a plain pointer to the local text. The setter is declared after the text
    // and so destroyed before it, which takes the pointer back in time.
    const juce::ScopedValueSetter<CppText*> listening (compiler.cppText, &text);
    const auto functionClass = compileToFunctionClass (code);
    // This runs after a failed compile, too, with whatever the text was told until then.
    differences = text.findDifferences();

    for (const auto& difference : differences)
        compiler.logMessage (BaseCompiler::Warning, difference.toString());

    return functionClass;
}

JitCompiledFunctionClass::Ptr Compiler::compileToFunctionClass (const juce::String& code)
{
    const JitCompiledFunctionClass::Ptr functionClass (new JitCompiledFunctionClass (compiler.globalScope, {}));
    result = juce::Result::ok();

    // Programs come with presets: whatever happens to them, the host goes on.
    try
    {
        compile (code, functionClass->classScope);
    }
    catch (const CodeLocation::Error& e)
    {
        result = juce::Result::fail (e.toString());
    }
    catch (const juce::String& e)
    {
        result = juce::Result::fail (e);
    }
    catch (const std::exception& e)
    {
        result = juce::Result::fail (e.what());
    }
    catch (...)
    {
        result = juce::Result::fail ("Unknown Error");
    }

    // A tree that an error left half done must not reach the tools that ask for it, so they get
    // null.
    if (result.failed())
    {
        syntaxTree = nullptr;
        compiler.logMessage (BaseCompiler::Error, result.getErrorMessage());
    }

    // Reached after errors as well, since the caller gets the object in either case.
    functionClass->getData().finish();
    return functionClass;
}

juce::String Compiler::writeAsCpp (const juce::String& code)
{
    CppText text;
    const juce::ScopedValueSetter<CppText*> listening (compiler.cppText, &text);
    compileToFunctionClass (code);
    return result.wasOk() ? text.write (code) : juce::String();
}

void Compiler::compile (const juce::String& code, ClassScope& classScope)
{
    SnexObjectDatabase::registerObjectsFor (*this, code);
    const NamespaceHandler::ScopedNamespace root (handler, NamespacedIdentifier());
    auto& data = *classScope.rootData;

    // A failure leaves as a juce::String, which compileToFunctionClass catches and turns into the
    // result.
    const auto allocate = [&]
    {
        if (const auto r = data.allocate(); r.failed())
            throw r.getErrorMessage();
    };

    {
        const BaseCompiler::ScopedPass current (compiler, Pass::parseClass);
        NewClassParser parser (compiler, classScope, CodeLocation (code));
        syntaxTree = parser.parseStatementList();

        // Behind one closing brace too many nothing is read, which nobody would notice.
        while (parser.matchIf (Token::closeBrace) || parser.matchIf (Token::semicolon)) {}

        parser.match (Token::eof);
    }

    for (const auto pass : { Pass::completeTypes, Pass::bindNames })
        compiler.executePass (pass, classScope, *syntaxTree);

    // The memory has to be there before initialiseData, the first of the passes below.
    allocate();

    for (const auto pass : { Pass::initialiseData, Pass::optimise1, Pass::resolveSymbols, Pass::checkTypes, Pass::optimise2,
                             Pass::parseFunctions, Pass::compileFunctions })
        compiler.executePass (pass, classScope, *syntaxTree);

    // The functions have their own variables there as well.
    allocate();
}

} // namespace snex::jit
