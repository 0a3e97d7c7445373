/*
 * Builds and copies the operator nodes and settles the types of their operands. The checks run in
 * the pass `checkTypes` alone, where a node casts its children, changes places with one or throws;
 * code that comes later can rely on operands that fit. A clone is made from cloned children and
 * the constructor's arguments, so what `checkTypes` stores in a node, such as `branchType`, has to
 * be found again for the copy.
 */
#include "snex/nodes/Operators.h"

#include "snex/types/WrapType.h"

namespace snex::jit::Operations
{

TwoSidedOperator::TwoSidedOperator (const CodeLocation& l, Expression::Ptr left, Expression::Ptr right, Token o) : Expression (l), op (o)
{
    addStatement (left.get());
    addStatement (right.get());
}

juce::ValueTree TwoSidedOperator::toValueTree() const
{
    auto tree = Expression::toValueTree();
    tree.setProperty ("OpType", getText (op), nullptr);
    return tree;
}

//==============================================================================
Statement::Ptr BinaryOp::clone() const
{
    return new BinaryOp (location, cloneExpression (0), cloneExpression (1), op);
}

void BinaryOp::work (BaseCompiler& compiler, BaseScope&)
{
    if (compiler.getCurrentPass() != Pass::checkTypes)
        return;

    // "2 * v" is "v * 2" when v is a float4.
    if ((op == Token::plus || op == Token::times) && Types::isNumber (getLeft().getType().typeId) && getRight().getType().isFloat4())
    {
        // Cast before the swap, while the number is still child 0. Only + and * get here because
        // their operands may change places; a number minus a float4 runs into the error below.
        setTypeForChild (compiler, 0, Types::Float);
        swapChildren (0, 1);
    }

    if (isLogical())
    {
        checkAndSetType (compiler, 0, Types::Integer);
    }
    else if (getLeft().getType().isFloat4())
    {
        if (op == Token::modulo)
            throwError ("Can't use % with float4");

        // A float4 on the right stays as it is, and a number becomes a float.
        if (! getRight().getType().isFloat4())
            setTypeForChild (compiler, 1, Types::Float);
    }
    else
    {
        if (getRight().getType().isFloat4())
            throwError ("Can't use " + juce::String (getText (op)) + " between a number and a float4: make the number a float4 first");

        convertToNumber (compiler, 1);
        noteDivision (compiler, op, 1, getRight().getType().typeId);
        // The right operand decides the type: with an int on the left and a double on the right,
        // the left one becomes a double. That is why the right one is made a number first. The
        // flags are dropped, since the operand is needed as a plain value.
        setTypeForChild (compiler, 0, getRight().getType().withFlags (false, false));
    }
}

//==============================================================================
Statement::Ptr Compare::clone() const
{
    return new Compare (location, cloneExpression (0), cloneExpression (1), op);
}

void Compare::work (BaseCompiler& compiler, BaseScope&)
{
    if (compiler.getCurrentPass() != Pass::checkTypes)
        return;

    // Both sides have to be numbers before their types can be compared below.
    for (const auto index : { 0, 1 })
        if (! Types::isNumber (getChild (index)->getType().typeId))
            setTypeForChild (compiler, index, Types::Integer);

    // Here the left operand decides, other than in BinaryOp: with a float on the left and an int
    // on the right, the right one is cast to float.
    if (const auto type = getLeft().getType().typeId; type != getRight().getType().typeId)
    {
        if (compiler.cppText == nullptr)
            logMessage (compiler, BaseCompiler::Warning, "Implicit cast to int for comparison");

        castChild (compiler, 1, type);
    }
}

//==============================================================================
LogicalNot::LogicalNot (const CodeLocation& l, Expression::Ptr operand) : Expression (l)
{
    addStatement (operand.get());
}

Statement::Ptr LogicalNot::clone() const
{
    return new LogicalNot (location, cloneExpression (0));
}

void LogicalNot::work (BaseCompiler& compiler, BaseScope&)
{
    // Nothing is cast here: a float or double operand is an error, and the comparison has to be
    // written out.
    if (compiler.getCurrentPass() == Pass::checkTypes && getChild (0)->getType().typeId != Types::Integer)
        throwError ("Wrong type for logic operation: compare it, as in x == 0.0f");
}

//==============================================================================
TernaryOp::TernaryOp (const CodeLocation& l, Expression::Ptr condition, Expression::Ptr trueValue, Expression::Ptr falseValue) : Expression (l)
{
    addStatement (condition.get());
    addStatement (trueValue.get());
    addStatement (falseValue.get());
}

Statement::Ptr TernaryOp::clone() const
{
    return new TernaryOp (location, cloneExpression (0), cloneExpression (1), cloneExpression (2));
}

void TernaryOp::work (BaseCompiler& compiler, BaseScope&)
{
    if (compiler.getCurrentPass() != Pass::checkTypes)
        return;

    if (getChild (0)->getType().typeId != Types::Integer)
        throwError ("Condition must be boolean expression, as x != 0.0f is");

    // Blocks are left alone, as they can be chosen between but can't become numbers.
    for (const auto index : { 1, 2 })
        if (getChild (index)->getType().typeId != Types::Block)
            convertToNumber (compiler, index);

    // The last value decides, and the one before it has to fit: `c ? 1 : 2.0f` gives a float.
    // Without the flags, the result counts as neither constant nor a reference.
    const auto type = getChild (2)->getType();
    branchType = checkAndSetType (compiler, 1, type).withFlags (false, false);
}

//==============================================================================
Cast::Cast (const CodeLocation& l, Expression::Ptr source, Types::TypeId target) : Expression (l), targetType (target)
{
    addStatement (source.get());
    // Reads the type of child 0, so the child must have been added before.
    findComplexCast();
}

Statement::Ptr Cast::clone() const
{
    return new Cast (location, cloneExpression (0), targetType);
}

juce::ValueTree Cast::toValueTree() const
{
    auto tree = Expression::toValueTree();
    tree.setProperty ("Source", Types::getTypeName (getChild (0)->getType().typeId), nullptr);
    tree.setProperty ("Target", Types::getTypeName (targetType), nullptr);
    return tree;
}

void Cast::findComplexCast()
{
    if (const auto type = getChild (0)->getType(); type.isComplex())
        if (const auto functions = type.complexType->getFunctionClass())
            complexCast = functions->getSpecialFunction (FunctionClass::SpecialFunctionKind::TypeCast, targetType, {});
}

void Cast::work (BaseCompiler& compiler, BaseScope&)
{
    if (compiler.getCurrentPass() != Pass::checkTypes)
        return;

    // Keeps the operand alive: when it replaces this cast in the parent, the cast that held it may
    // go away.
    const Statement::Ptr source (getChild (0));
    const auto type = source->getType();
    // Looked for again, because the operand's type may have changed since the constructor ran. A
    // call, for example, gets its final return type in `checkTypes`.
    findComplexCast();

    // A cast to the type that the operand already has is taken out of the tree. Other casts need a
    // number or a cast function of the complex type.
    if (type.typeId == targetType)
        replaceInParent (source);
    else if (! Types::isNumber (type.typeId) && ! complexCast.isCallable())
        throwError ("Can't cast " + type.toString() + " to " + Types::getTypeName (targetType));
}

//==============================================================================
Negation::Negation (const CodeLocation& l, Expression::Ptr operand) : Expression (l)
{
    addStatement (operand.get());
}

Statement::Ptr Negation::clone() const
{
    return new Negation (location, cloneExpression (0));
}

void Negation::work (BaseCompiler& compiler, BaseScope&)
{
    if (compiler.getCurrentPass() != Pass::checkTypes)
        return;

    if (getChild (0)->getType().isFloat4())
        throwError ("Can't use - before a float4: multiply it by -1.0f");

    // What isn't a number is made an int first, so there is a number to negate.
    if (! Types::isNumber (getChild (0)->getType().typeId))
        setTypeForChild (compiler, 0, Types::Integer);
}

//==============================================================================
Increment::Increment (const CodeLocation& l, Expression::Ptr operand, bool decrement, bool pre) : Expression (l), isDecrement (decrement), isPre (pre)
{
    addStatement (operand.get());
}

Statement::Ptr Increment::clone() const
{
    return new Increment (location, cloneExpression (0), isDecrement, isPre);
}

juce::ValueTree Increment::toValueTree() const
{
    auto tree = Expression::toValueTree();
    tree.setProperty ("IsPre", isPre, nullptr);
    tree.setProperty ("IsDec", isDecrement, nullptr);
    return tree;
}

void Increment::work (BaseCompiler& compiler, BaseScope&)
{
    if (compiler.getCurrentPass() != Pass::checkTypes)
        return;

    const auto& operand = *getExpression (0);

    // The special cases come before the general ones, so that `++i++` or a wrap gets its own
    // message.
    if (dynamic_cast<const Increment*> (&operand) != nullptr)
        throwError ("Can't combine incrementors");

    if (operand.getType().as<WrapType>() != nullptr)
        throwError ("Can't use ++ and -- with a wrap: write i = i + 1");

    if (operand.getType().typeId != Types::Integer)
        throwError ("Can't increment non integer variables.");

    // The new value is stored back into the operand, so it has to be a place that may change.
    if (! operand.isPlace() || operand.getType().isConst)
        throwError ("Can't change constant variable");
}

} // namespace snex::jit::Operations
