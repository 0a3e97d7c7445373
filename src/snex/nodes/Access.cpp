#include "snex/nodes/Access.h"

#include "snex/nodes/Assignment.h"
#include "snex/nodes/Immediate.h"
#include "snex/runtime/GlobalScope.h"
#include "snex/types/StructType.h"
#include "snex/types/WrapType.h"

namespace snex::jit::Operations
{

DotOperator::DotOperator (const CodeLocation& l, Expression::Ptr object, Expression::Ptr member) : Expression (l)
{
    addStatement (object.get());
    addStatement (member.get());
}

Statement::Ptr DotOperator::clone() const
{
    return new DotOperator (location, cloneExpression (0), cloneExpression (1));
}

void DotOperator::processChildren (BaseCompiler& compiler, BaseScope& scope)
{
    if (compiler.getCurrentPass() != Pass::bindNames)
        getChild (0)->process (compiler, scope);
    else
        findMember (compiler, scope);
}

void DotOperator::findMember (BaseCompiler& compiler, BaseScope& scope)
{
    auto& member = getMember().symbol;
    const auto name = member.id.id;

    // A built-in object or a struct has constants, which can be read by its name.
    if (const auto* const owner = dynamic_cast<VariableReference*> (getChild (0)))
    {
        const auto constantId = owner->symbol.id.getChildId (name);
        const auto* const functions = scope.getGlobalScope().findObjectClass (owner->symbol.id);
        auto constant = functions != nullptr ? functions->getConstantValue (constantId) : compiler.handler.getConstantOfSymbol (constantId);

        if (! constant.isVoid())
        {
            member.type = constant.getType();
            return (void) replaceInParent (new Immediate (location, constant));
        }

        if (functions != nullptr && scope.findVariable (owner->symbol.id) == nullptr)
            throwError ("Can't find symbol" + member.toString());
    }

    getChild (0)->process (compiler, scope);
    const auto objectType = getObject().getType();
    const auto* const type = objectType.as<StructType>();

    if (! objectType.isComplex())
        getChild (0)->throwError ("expression must have class type");

    if (const auto* const found = type != nullptr ? type->findMember (name) : nullptr)
    {
        member = { type->id.getChildId (name), found->type };
        memberOffset = found->getPosition();
    }
    else if (const auto constant = type != nullptr ? compiler.handler.getConstantOfSymbol (type->id.getChildId (name)) : TypedValue(); ! constant.isVoid())
    {
        replaceInParent (new Immediate (location, constant));
    }
    else
    {
        throwError ("Can't find symbol" + member.toString());
    }
}

//==============================================================================
Subscript::Subscript (const CodeLocation& l, Expression::Ptr object, Expression::Ptr index) : Expression (l)
{
    addStatement (object.get());
    addStatement (index.get());
}

Statement::Ptr Subscript::clone() const
{
    return new Subscript (location, cloneExpression (0), cloneExpression (1));
}

juce::ValueTree Subscript::toValueTree() const
{
    const auto* const assignment = dynamic_cast<const Assignment*> (getParent());

    auto tree = Expression::toValueTree();
    tree.setProperty ("Write", assignment != nullptr && assignment->getChild (1) == this, nullptr);
    tree.setProperty ("ElementType", elementType.toString(), nullptr);
    tree.setProperty ("ParentType", getChild (0)->getType().toString(), nullptr);
    return tree;
}

void Subscript::work (BaseCompiler& compiler, BaseScope& scope)
{
    if (compiler.getCurrentPass() == Pass::bindNames)
    {
        const auto type = getChild (0)->getType();
        spanType = type.as<SpanType>();

        if (spanType != nullptr)
        {
            kind = Kind::Span;
            elementType = spanType->elementType;
        }
        else if (type.typeId == Types::Block)
        {
            kind = Kind::Block;
            elementType = TypeDescriptor (Types::Float, false, true);
        }
    }
    else if (compiler.getCurrentPass() == Pass::checkTypes)
    {
        // Such as "N - 1", with or without optimisation passes.
        if (kind == Kind::Span && ! getExpression (1)->isConstExpr() && getExpression (1)->getType().typeId == Types::Integer)
        {
            const BaseCompiler::ScopedPass current (compiler, Pass::optimise2);
            compiler.runOptimizationLoop (scope, *getChild (1), false);
        }

        checkIndex();

        if (kind == Kind::Block)
            setTypeForChild (compiler, 1, Types::Integer);
    }
}

void Subscript::checkIndex() const
{
    const auto& index = *getExpression (1);
    const auto type = index.getType();
    const auto* const wrap = type.as<WrapType>();

    if (wrap == nullptr && type.typeId != Types::Integer)
        throwError ("index must be an integer value");

    if (kind == Kind::Undefined)
        throwError ("Can't use []-operator");

    if (kind == Kind::Block)
        return;

    if (index.isConstExpr())
    {
        if (! juce::isPositiveAndBelow (index.getConstExprValue().toInt(), spanType->size))
            throwError ("constant index out of bounds");
    }
    else
    {
        if (wrap == nullptr)
            throwError ("Can't use non-constant or non-wrapped index: write wrap<" + juce::String (spanType->size) + "> i = { 0 };, give i the value, and use i");

        if (wrap->size < 1 || wrap->size > spanType->size)
            throwError ("wrap limit exceeds span size");
    }
}

//==============================================================================
CastedSimd::CastedSimd (const CodeLocation& l, Expression::Ptr span) : Expression (l)
{
    addStatement (span.get());
}

Statement::Ptr CastedSimd::clone() const
{
    return new CastedSimd (location, cloneExpression (0));
}

void CastedSimd::work (BaseCompiler& compiler, BaseScope&)
{
    if (compiler.getCurrentPass() != Pass::bindNames && compiler.getCurrentPass() != Pass::checkTypes)
        return;

    const auto source = getChild (0)->getType();
    const auto* const span = source.as<SpanType>();

    if (span == nullptr)
        throwError ("Can't convert non-span to SIMD span");

    if (span->elementType.typeId != Types::Float)
        throwError ("Can't convert non-float to SIMD");

    if (span->size % 4 != 0)
        throwError ("Span needs to be multiple of 4 to be convertible to SIMD");

    if (! type.isComplex())
    {
        const TypeDescriptor element (compiler.handler.registerComplexType (new SpanType (Types::Float, 4)));
        type = TypeDescriptor (compiler.handler.registerComplexType (new SpanType (element, span->size / 4)), false, true);
        type.complexType->finaliseAlignment();
    }
}

//==============================================================================
MemoryReference::MemoryReference (const CodeLocation& l, Expression::Ptr object, const TypeDescriptor& t, int o) : Expression (l), type (t), offset (o)
{
    addStatement (object.get());
}

Statement::Ptr MemoryReference::clone() const
{
    return new MemoryReference (location, cloneExpression (0), type, offset);
}

juce::ValueTree MemoryReference::toValueTree() const
{
    auto tree = Expression::toValueTree();
    tree.setProperty ("Offset", offset, nullptr);
    return tree;
}

} // namespace snex::jit::Operations
