#include "snex/library/ContainerChain.h"

#include "snex/nodes/NodeVisitor.h"

namespace snex::jit
{

using namespace Operations;

namespace
{

juce::Result findReturnTypeOfGet (InlineData& d)
{
    auto& data = static_cast<ReturnTypeInlineData&> (d);

    if (data.templateParameters.size() != 1)
        return juce::Result::fail ("template amount mismatch. Expected 1");

    if (! data.templateParameters[0].isConstant())
        return juce::Result::fail ("template type mismatch. Expected integer value");

    const auto index = data.templateParameters[0].constant;
    const auto* const chain = VariadicTypeBase::getFromInlineData (data);

    if (chain == nullptr)
        return juce::Result::fail ("Can't call get on non-variadic templates");

    if (! juce::isPositiveAndBelow (index, chain->types.size()))
        return juce::Result::fail ("Can't find subtype with index " + juce::String (index));

    data.function.returnType = TypeDescriptor (chain->types[index], false, true);
    return juce::Result::ok();
}

Expression::Ptr createReference (const CodeLocation& location, const VariadicTypeBase& chain, int index, Expression::Ptr object)
{
    return new MemoryReference (location, object, TypeDescriptor (chain.types[index], false, true), (int) chain.getOffset (index));
}

juce::Result inlineGet (InlineData& d)
{
    auto& data = static_cast<SyntaxTreeInlineData&> (d);
    const auto* const chain = VariadicTypeBase::getFromInlineData (data);

    if (chain == nullptr)
        return juce::Result::fail ("Can't find variadic type");

    const auto index = data.templateParameters.empty() ? 0 : data.templateParameters[0].constant;

    if (! juce::isPositiveAndBelow (index, chain->types.size()))
        return juce::Result::fail ("Can't find subtype with index " + juce::String (index));

    data.target = createReference (data.location, *chain, index, data.expression.getObject()).get();
    return juce::Result::ok();
}

/** Replaces a call by one for each child. */
juce::Result inlineForwarding (const juce::Identifier& name, InlineData& d)
{
    auto& data = static_cast<SyntaxTreeInlineData&> (d);
    auto& call = data.expression;
    const auto* const chain = VariadicTypeBase::getFromInlineData (data);

    if (chain == nullptr)
        return juce::Result::ok();

    juce::ReferenceCountedObjectPtr<StatementBlock> block (new StatementBlock (data.location, data.path));
    block->returnType = Types::Void;

    for (int i = 0; i < chain->types.size(); ++i)
    {
        const auto functions = chain->types[i]->getFunctionClass();
        const auto id = functions != nullptr ? functions->classSymbol.getChildId (name) : NamespacedIdentifier();

        if (functions == nullptr || ! functions->hasFunction (id))
            return juce::Result::fail (TypeDescriptor (chain->types[i], false, true).toString() + " does not have a method " + name);

        const auto object = call.getObject()->clone();
        const SymbolRecord function (id, TypeDescriptor());
        Expression::Ptr member (new DotOperator (data.location, createReference (data.location, *chain, i, object->asExpression()), new VariableReference (data.location, function)));
        auto* const childCall = block->addStatement (new FunctionCall (data.location, member, function, {}));

        for (int a = 0; a < call.getNumArguments(); ++a)
            childCall->addStatement (call.getArgument (a).clone().get());
    }

    data.target = block;
    return juce::Result::ok();
}

FunctionEntry createForwarding (const juce::Identifier& name)
{
    FunctionEntry function;
    function.id = NamespacedIdentifier (name);
    function.returnType = Types::Void;
    function.inliner = Inliner::createHighLevelInliner (function.id, [name] (InlineData& data) { return inlineForwarding (name, data); });
    return function;
}

} // namespace

VariadicSubType::Ptr createContainerChain (NamespaceHandler& handler)
{
    VariadicSubType::Ptr chain (new VariadicSubType());
    chain->variadicId = NamespacedIdentifier ("container").getChildId ("chain");

    ComplexType::Ptr frame (new SpanType (Types::Float, 2));
    frame->finaliseAlignment();

    auto processSingle = createForwarding ("processSingle");
    processSingle.addArgument ("frameData", TypeDescriptor (handler.registerComplexType (frame), false, true));

    NamespacedIdentifier specs ("PrepareSpecs");
    auto prepare = createForwarding ("prepare");
    prepare.addArgument ("ps", TypeDescriptor (handler.getComplexType (specs), false, true));

    FunctionEntry get;
    get.id = chain->variadicId.getChildId ("get");
    get.returnType = TypeDescriptor (Types::Dynamic, false, true);
    get.inliner = Inliner::createHighLevelInliner (get.id, inlineGet);
    get.inliner->returnTypeInliner = findReturnTypeOfGet;

    chain->functions = { createForwarding ("reset"), processSingle, prepare, get };
    return chain;
}

} // namespace snex::jit
