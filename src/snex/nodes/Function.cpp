/*
 * Parses a function definition into a syntax tree, compiles that tree, and estimates what a call
 * of it costs. The pass `parseFunctions` declares the parameters, registers the function, parses
 * the body and runs it through the passes up to `optimise2`. `compileFunctions` needs the tree and
 * the scope that this leaves, and generates the code. `record` joins the two: it points to the
 * copy of `data` that the program or struct holds, where compiling writes the code's address and
 * the estimates.
 */
#include "snex/nodes/Function.h"

#include "snex/codegen/CodeGenerator.h"
#include "snex/nodes/FunctionInlining.h"
#include "snex/nodes/NodeVisitor.h"
#include "snex/parse/BlockParser.h"
#include "snex/runtime/ClassScope.h"
#include "snex/runtime/CppText.h"
#include "snex/types/DynType.h"

namespace snex::jit::Operations
{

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

/** How long a node takes to copy: for objects that fill the cache, about a nanosecond for 16 bytes. */
static double countCopies (const Statement& statement)
{
    double numBytes = 0.0;

    // References cost nothing, since no object is copied. A definition counts once for each name:
    // three objects of 64 bytes are 192 bytes, or 192 / 16 * 10 = 120 steps.
    if (const auto* const definition = dynamic_cast<const ComplexTypeDefinition*> (&statement))
        numBytes = definition->type.isRef ? 0.0 : (double) definition->type.getSize() * (double) definition->ids.size();
    else if (const auto* const argument = dynamic_cast<const InlinedArgument*> (&statement))
        numBytes = argument->symbol.type.isRef ? 0.0 : (double) argument->symbol.type.getSize();
    else if (dynamic_cast<const Assignment*> (&statement) != nullptr)
        numBytes = (double) statement.getType().getSize();
    else if (const auto* const call = dynamic_cast<const FunctionCall*> (&statement))
        for (const auto& parameter : call->function.args)
            numBytes += parameter.type.isRef ? 0.0 : (double) parameter.type.getSize();

    return numBytes / 16.0 * 10.0;
}

static double getNumTurns (const Loop& loop)
{
    const auto container = loop.getContainer().getType();

    if (const auto* const span = container.as<SpanType>())
        return span->size;

    if (const auto* const dyn = container.as<DynType>())
        return dyn->maxNumElements;

    return FunctionEntry::countedBlockSize;
}

/** How many loops over the samples of a block lie in each other, also in functions that are called there. */
static int countBlockLoops (const Statement& statement)
{
    const auto* const call = dynamic_cast<const FunctionCall*> (&statement);
    const auto* const loop = dynamic_cast<const Loop*> (&statement);
    auto numLoops = call != nullptr ? call->function.numBlockLoops : 0;

    // Siblings run one after the other, so the deepest one counts and not their sum. A loop over a
    // block whose body calls a function with `numBlockLoops` 1 gives 1 + 1 = 2.
    for (int i = 0; i < statement.getNumChildren(); ++i)
        numLoops = std::max (numLoops, countBlockLoops (*statement.getChild (i)));

    const auto isOverBlock = loop != nullptr && loop->getContainer().getType().as<SpanType>() == nullptr && loop->getContainer().getType().as<DynType>() == nullptr;
    return numLoops + isOverBlock;
}

/** How long an operator or a call takes without its operands. */
static double countOwnSteps (const Statement& statement)
{
    constexpr double simple = 1.0, division = 20.0, nativeFunction = 100.0;

    if (const auto* const call = dynamic_cast<const FunctionCall*> (&statement))
        return call->function.isCompiled ? call->function.numSteps : call->function.inliner != nullptr ? simple : nativeFunction;

    const auto* const op = dynamic_cast<const BinaryOp*> (&statement);
    return op != nullptr && (op->op == Token::divide || op->op == Token::modulo) ? division : simple;
}

static double countSteps (const Statement& statement)
{
    double numSteps = countOwnSteps (statement) + countCopies (statement);

    for (int i = 0; i < statement.getNumChildren(); ++i)
        numSteps += countSteps (*statement.getChild (i));

    // All that lies below a loop is repeated, so nested loops multiply: a loop over a span of 8
    // whose children take 5 steps gives (1 + 5) * 8 = 48. The minimum of one turn keeps a
    // container without elements from making its loop free.
    const auto* const loop = dynamic_cast<const Loop*> (&statement);
    return loop != nullptr ? numSteps * juce::jmax (1.0, getNumTurns (*loop)) : numSteps;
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
    // Must be set before registerAt() copies `data`, because calls read it from their copy of the
    // entry.
    data.isCompiled = true;

    for (const auto& argument : data.args)
    {
        // The size before the push is the index of the parameter, counted from 0. A null variable
        // means that the name is taken.
        parameters.push_back (functionScope->declare (argument, Variable::Home::parameter, parameters.size()));

        if (parameters.back() == nullptr)
            throwError (argument.id.toString() + " is already defined");
    }

    const auto isSame = [this] (const auto& other) { return other->id == data.id && other->matchesSignature (data, false); };

    // Has to come before registerAt(), after which this function could be found as its own
    // duplicate. This is only a remark and no error, as calls take the first match.
    if (const auto& program = classScope.rootData; compiler.cppText != nullptr && program != nullptr && std::any_of (program->functions.begin(), program->functions.end(), isSame))
        compiler.cppText->addRemark (location, data.id.toString() + " is already defined, and this one is never called");

    // Done before the body is parsed, so that a call of the function inside its own body is found,
    // and FunctionCall can refuse it with a clear message.
    record = &registerAt (classScope);

    {
        const NamespaceHandler::ScopedNamespace inside (compiler.handler, data.id);
        statements = FunctionParser (compiler, *functionScope, code).parseStatementList();
    }

    statements->returnType = data.returnType;
    checkSize();

    for (const auto pass : { Pass::optimise1, Pass::bindNames, Pass::initialiseData, Pass::resolveSymbols, Pass::checkTypes, Pass::optimise2 })
        compiler.executePass (pass, *functionScope, *statements);

    // Comes after the passes, because the inliner counts the nodes and looks for written
    // parameters just once, when it is made.
    if (compiler.isInlining())
        record->inliner = createFunctionInliner (*this);
}

/** Later functions can call this one from now on. */
FunctionEntry& Function::registerAt (ClassScope& scope) const
{
    if (scope.structType != nullptr)
        return scope.structType->memberFunctions.emplace_back (data);

    // The program holds its entries by pointer, so this one stays where it is when more functions
    // are added, and `record` stays valid.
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
    // `record` was copied from `data` before there was any code, so the address has to be carried
    // over.
    record->function = data.function;
    record->numSteps = countSteps (*statements);        // by now all functions have said what they view
    record->numBlockLoops = countBlockLoops (*statements);
}

} // namespace snex::jit::Operations
