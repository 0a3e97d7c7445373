#include "snex/nodes/Function.h"

#include "snex/codegen/CodeGenerator.h"
#include "snex/nodes/ControlFlow.h"
#include "snex/nodes/FunctionCall.h"
#include "snex/nodes/FunctionInlining.h"
#include "snex/parse/BlockParser.h"
#include "snex/runtime/ClassScope.h"
#include "snex/types/SpanType.h"

namespace snex::jit::Operations
{

juce::Identifier Function::getStatementId() const       { static const juce::Identifier id ("Function"); return id; }

juce::ValueTree Function::toValueTree() const
{
    juce::StringArray names;

    for (const auto& argument : data.args)
        names.add (argument.id.id.toString());

    auto tree = Statement::toValueTree();
    tree.setProperty ("Signature", data.getSignature (names), nullptr);

    if (statements != nullptr)
        tree.appendChild (statements->toValueTree(), nullptr);

    return tree;
}

static double countSteps (const Statement& statement)
{
    constexpr double usualViewSize = 256.0;     // how many elements it has shows only when it runs
    double numSteps = 1.0;

    for (int i = 0; i < statement.getNumChildren(); ++i)
        numSteps += countSteps (*statement.getChild (i));

    if (const auto* const call = dynamic_cast<const FunctionCall*> (&statement))
        return numSteps + call->function.numSteps;

    if (const auto* const loop = dynamic_cast<const Loop*> (&statement))
    {
        const auto* const span = loop->getContainer().getType().as<SpanType>();
        return numSteps * (span != nullptr ? span->size : usualViewSize);
    }

    return numSteps;
}

void Function::work (BaseCompiler& compiler, BaseScope& scope)
{
    if (compiler.getCurrentPass() == Pass::parseFunctions)
        parse (compiler, scope);
    else if (compiler.getCurrentPass() == Pass::compileFunctions)
        compile (compiler);
}

void Function::parse (BaseCompiler& compiler, BaseScope& scope)
{
    auto& classScope = scope.getClassScope();
    structType = classScope.structType;
    functionScope = std::make_unique<FunctionScope> (*this, scope);
    data.isCompiled = true;

    for (const auto& argument : data.args)
    {
        parameters.push_back (functionScope->declare (argument, Variable::Home::parameter, parameters.size()));

        if (parameters.back() == nullptr)
            throwError (argument.id.toString() + " is already defined");
    }

    record = &registerAt (classScope);

    {
        const NamespaceHandler::ScopedNamespace inside (compiler.handler, data.id);
        statements = FunctionParser (compiler, *functionScope, code).parseStatementList();
    }

    statements->returnType = data.returnType;
    checkSize();

    for (const auto pass : { Pass::optimise1, Pass::bindNames, Pass::initialiseData, Pass::resolveSymbols, Pass::checkTypes, Pass::optimise2 })
        compiler.executePass (pass, *functionScope, *statements);

    record->numSteps = countSteps (*statements);

    if (compiler.isInlining())
        record->inliner = createFunctionInliner (*this);
}

/** Later functions can call this one from now on. */
FunctionEntry& Function::registerAt (ClassScope& scope) const
{
    if (scope.structType != nullptr)
        return scope.structType->memberFunctions.emplace_back (data);

    scope.rootData->addFunction (std::make_unique<FunctionEntry> (data));
    return *scope.rootData->functions.back();
}

void Function::checkSize() const
{
    constexpr int maxNumNodes = 20000;      // asmjit needs a second and hundreds of megabytes for more
    int numNodes = 0;

    if (statements->forEachRecursive ([&] (Statement&) { return ++numNodes > maxNumNodes; }))
        throwError ("The function is too long");
}

void Function::compile (BaseCompiler& compiler)
{
    compiler.executePass (Pass::optimise3, *functionScope, *statements);
    const BaseCompiler::ScopedPass current (compiler, Pass::generateCode);
    const auto listing = generateCode (*this, compiler);
    compiler.assembly << "; function " << data.getSignature() << "\n" << listing;
    record->function = data.function;
}

} // namespace snex::jit::Operations
