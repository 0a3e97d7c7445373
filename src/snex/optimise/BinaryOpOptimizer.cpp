#include "snex/optimise/BinaryOpOptimizer.h"

#include "snex/optimise/SideEffects.h"

namespace snex::jit
{

using namespace Operations;

bool BinaryOpOptimizer::processStatementInternal (BaseCompiler& compiler, BaseScope&, Statement& statement)
{
    const auto isTyped = compiler.getCurrentPass() == Pass::optimise2;

    if (auto* const op = dynamic_cast<BinaryOp*> (&statement))
    {
        if (compiler.getCurrentPass() == Pass::optimise1)
            return replaceMinusAndDivision (compiler, *op, 1, op->op);

        return isTyped && reorderOperands (compiler, *op);
    }

    auto* const assignment = dynamic_cast<Assignment*> (&statement);
    return isTyped && assignment != nullptr
           && (replaceMinusAndDivision (compiler, *assignment, 0, assignment->assignmentType) || makeSelfAssignment (compiler, *assignment));
}

bool BinaryOpOptimizer::replaceMinusAndDivision (BaseCompiler& compiler, Statement& owner, int operandIndex, Token& op)
{
    const auto& operand = *owner.getExpression (operandIndex);

    if (! operand.isConstExpr())
        return false;

    const auto value = operand.getConstExprValue();

    if (op == Token::minus)
    {
        owner.logMessage (compiler, BaseCompiler::PassMessage, "Replace minus");
        const auto negative = value.getType() == Types::Integer ? TypedValue ((int) (0u - (unsigned) value.toInt()))
                                                                : TypedValue (-value.toDouble()).convertedTo (value.getType());
        owner.replaceChildStatement (operandIndex, new Immediate (operand.location, negative));
        op = Token::plus;
        return true;
    }

    if (op == Token::divide && value.getType() != Types::Integer)
    {
        owner.logMessage (compiler, BaseCompiler::PassMessage, "Replace division");

        if (value.toDouble() == 0.0)
            operand.throwError ("Division by zero");

        owner.replaceChildStatement (operandIndex, new Immediate (operand.location, TypedValue (1.0 / value.toDouble()).convertedTo (value.getType())));
        op = Token::times;
        return true;
    }

    return false;
}

bool BinaryOpOptimizer::reorderOperands (BaseCompiler& compiler, BinaryOp& op)
{
    // The right operand decides the type, so only equal ones may change places.
    if ((op.op != Token::times && op.op != Token::plus) || ! op.getLeft().isConstExpr() || op.getRight().isConstExpr()
        || ! op.getLeft().getType().isSameTypeAs (op.getRight().getType()))
        return false;

    op.logMessage (compiler, BaseCompiler::PassMessage, "Wrong order, swap them");
    op.swapChildren (0, 1);
    return true;
}

bool BinaryOpOptimizer::makeSelfAssignment (BaseCompiler& compiler, Assignment& assignment)
{
    const auto* const target = dynamic_cast<VariableReference*> (&assignment.getTarget());
    auto* const op = dynamic_cast<BinaryOp*> (&assignment.getValue());

    if (target == nullptr || op == nullptr || assignment.isFirstAssignment || assignment.assignmentType != Token::assign
        || op->isLogical() || target->getType().isRef || target->getType().isComplex())
        return false;

    const auto* const left = dynamic_cast<VariableReference*> (&op->getLeft());

    // The right side comes first afterwards.
    if (left == nullptr || left->variable != target->variable || hasSideEffects (op->getRight()))
        return false;

    assignment.logMessage (compiler, BaseCompiler::PassMessage, juce::String ("Replace ") + getText (op->op) + " with self assignment");
    assignment.assignmentType = op->op;
    assignment.replaceChildStatement (0, op->getRight());
    return true;
}

} // namespace snex::jit
