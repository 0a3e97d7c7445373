/*
 * Replaces calls of a function by copies of its body. The body is examined once, when the inliner
 * is made: its nodes are counted, and the parameters that it may change are noted. Each call then
 * gets a clone, to which its arguments and, for a member function, its object are added as
 * InlinedArgument nodes. Too much depth or too many copied nodes leave the call as it is.
 */
#include "snex/nodes/FunctionInlining.h"

#include "snex/nodes/NodeVisitor.h"
#include "snex/nodes/Writes.h"

namespace snex::jit::Operations
{

namespace
{

/** The function that an inliner puts in place of calls. */
struct InlinedFunction
{
    explicit InlinedFunction (const Function& f) : function (f.data), structType (f.structType), body (f.statements), isWritten (f.parameters.size())
    {
        body->forEachRecursive ([&] (Statement& s)
        {
            ++numNodes;

            // Compares the variables themselves and not their names, so an inner variable that is
            // named like a parameter doesn't count as a write to it.
            if (const auto* const reference = dynamic_cast<VariableReference*> (&s); reference != nullptr && mayBeChanged (*reference))
                for (size_t i = 0; i < f.parameters.size(); ++i)
                    isWritten[i] = isWritten[i] || reference->variable == f.parameters[i];

            return false;
        });
    }

    juce::Result expand (SyntaxTreeInlineData&) const;
    void bindObject (StatementBlock&, FunctionCall&) const;

    const FunctionEntry function;
    StructType* const structType;
    // Shared with the Function and not a copy, so only clones of it may be changed here.
    const juce::ReferenceCountedObjectPtr<SyntaxTree> body;
    std::vector<bool> isWritten;
    int numNodes = 0;
};

juce::Result InlinedFunction::expand (SyntaxTreeInlineData& data) const
{
    auto& call = data.expression;
    const auto copy = body->clone();
    auto& block = static_cast<StatementBlock&> (*copy);
    block.returnType = function.returnType;

    // Must come before the arguments are added. Otherwise the walk would also bind names in them,
    // which belong to the caller.
    if (structType != nullptr)
        bindObject (block, call);

    for (int i = 0; i < call.getNumArguments(); ++i)
    {
        const auto value = call.getArgument (i).clone();
        juce::ReferenceCountedObjectPtr<InlinedArgument> argument (new InlinedArgument (data.location, i, function.args[(size_t) i], value->asExpression()));
        argument->isWritten = isWritten[(size_t) i];
        block.addStatement (argument.get(), true);
    }

    data.target = copy;
    return juce::Result::ok();
}

/** Members are reached through the object of the call, as if it were an argument called "this". */
void InlinedFunction::bindObject (StatementBlock& block, FunctionCall& call) const
{
    const SymbolRecord self (function.id.getChildId ("this"), TypeDescriptor (structType, false, true));

    block.forEachRecursive ([&] (Statement& s)
    {
        auto* const reference = dynamic_cast<VariableReference*> (&s);

        if (reference == nullptr || structType->findMember (reference->symbol.id) == nullptr)
            return false;

        // The name behind a dot belongs to another object.
        if (const auto* const dot = dynamic_cast<const DotOperator*> (s.getParent()); dot != nullptr && &dot->getMember() == reference)
            return false;

        // A member `gain` becomes `this.gain`. If the walk gets to the clone, the test above
        // leaves it alone, since it is now the member behind a dot.
        const auto member = reference->clone();
        s.replaceInParent (new DotOperator (s.location, new VariableReference (s.location, self), member->asExpression()));
        return false;
    });

    const auto object = call.getObject()->clone();
    // The index -1 sets the object apart from the arguments, which count from 0.
    juce::ReferenceCountedObjectPtr<InlinedArgument> argument (new InlinedArgument (call.location, -1, self, object->asExpression()));
    argument->isWritten = true;
    block.addStatement (argument.get(), true);
}

/** Copies of copies grow without end, and what is too deep can't be walked through. */
bool isTooMuch (const BaseCompiler& compiler, const FunctionCall& call, int numNodes)
{
    constexpr int maxNumNodes = 10000, maxDepth = 500;
    int depth = 0;

    for (const auto* node = call.getParent(); node != nullptr; node = node->getParent())
        ++depth;

    // The total covers all that this compiler has inlined. With 9800 nodes so far, a body of 200
    // still fits, and one of 201 stays a call.
    return depth > maxDepth || compiler.numInlinedNodes + numNodes > maxNumNodes;
}

} // namespace

Inliner::Ptr createFunctionInliner (const Function& function)
{
    return Inliner::createHighLevelInliner (function.data.id, [inlined = std::make_shared<InlinedFunction> (function)] (InlineData& d)
    {
        // The cast relies on FunctionCall::inlineCall(), which hands over exactly this type.
        auto& data = static_cast<SyntaxTreeInlineData&> (d);

        // Success without a `target` tells the call to stay.
        if (isTooMuch (data.compiler, data.expression, inlined->numNodes))
            return juce::Result::ok();

        data.compiler.numInlinedNodes += inlined->numNodes;
        return inlined->expand (data);
    });
}

} // namespace snex::jit::Operations
