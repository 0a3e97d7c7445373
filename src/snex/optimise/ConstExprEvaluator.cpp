#include "snex/optimise/ConstExprEvaluator.h"

#include "snex/library/MathFunctions.h"
#include "snex/nodes/Writes.h"
#include "snex/optimise/SideEffects.h"
#include "snex/runtime/CppText.h"

namespace snex::jit
{

using namespace Operations;

bool ConstExprEvaluator::processStatementInternal (BaseCompiler& compiler, BaseScope& scope, Statement& statement)
{
    if (compiler.getCurrentPass() == Pass::optimise3)
        return false;

    const auto isTyped = compiler.getCurrentPass() == Pass::optimise2;
    Statement::Ptr replacement;
    const char* message = nullptr;

    if (auto* const call = dynamic_cast<FunctionCall*> (&statement))
    {
        if (const auto value = evalConstMathFunction (*call); ! value.isVoid())
            replacement = new Immediate (call->location, value);

        message = "Remove const Math function call";
    }
    else if (dynamic_cast<IfStatement*> (&statement) != nullptr || (isTyped && dynamic_cast<TernaryOp*> (&statement) != nullptr))
    {
        replacement = foldBranches (compiler, statement);
        message = "Remove dead branch";
    }
    else if (auto* const cast = dynamic_cast<Cast*> (&statement))
    {
        if (auto& source = *cast->getExpression (0); source.isConstExpr())
            replacement = new Immediate (cast->location, source.getConstExprValue().convertedTo (cast->targetType));
    }
    else if (auto* const assignment = dynamic_cast<Assignment*> (&statement))
    {
        warnAboutConstant (compiler, scope, *assignment);
    }
    else if (auto* const compare = dynamic_cast<Compare*> (&statement))
    {
        replacement = foldOperator (compiler, *compare);
        message = "Folded comparison";
    }
    else if (auto* const op = dynamic_cast<BinaryOp*> (&statement))
    {
        replacement = foldOperator (compiler, *op);
        message = "Folded binary op";

        if (replacement == nullptr && isTyped && op->isLogical())
        {
            replacement = foldLogicalOp (*op);
            message = dynamic_cast<Immediate*> (replacement.get()) == nullptr ? "removed constant condition in logic op"
                    : op->op == Token::logicalAnd ? "short-circuit constant && op" : "short-circuit constant || op";
        }
    }

    if (replacement == nullptr)
        return false;

    if (message != nullptr)
        statement.logMessage (compiler, BaseCompiler::PassMessage, message);

    return statement.replaceInParent (replacement) != nullptr;
}

/** Of a constant condition only 1 counts as true. */
Statement::Ptr ConstExprEvaluator::foldBranches (BaseCompiler& compiler, Statement& statement)
{
    const auto& condition = *statement.getExpression (0);

    if (! condition.isConstExpr())
        return nullptr;

    const auto value = condition.getConstExprValue().toInt();

    if (compiler.cppText != nullptr && value != 0 && value != 1)
        compiler.cppText->addRemark (condition.location, "this condition is always " + juce::String (value) + ", and of constants only 1 is true: compare it, as in n != 0");

    if (auto* const branch = statement.getChild (value == 1 ? 1 : 2))
        return branch;

    return new Noop (statement.location);
}

/** C++ would take the larger type, and has no remainder of other numbers. */
static void compareWithCpp (CppText& cpp, const TwoSidedOperator& op, const TypedValue& value)
{
    const auto left = op.getLeft().getConstExprValue(), right = op.getRight().getConstExprValue();
    const auto hasOddRemainder = op.op == Token::modulo && left.getType() != Types::Integer;

    if (left.getType() == right.getType() && ! hasOddRemainder)
        return;

    const auto type = CppText::getCommonType (left.getType(), right.getType());
    const auto cppValue = ConstExprEvaluator::evalBinaryOp (left.convertedTo (type), right.convertedTo (type), op.op);
    const auto isInteger = value.getType() == Types::Integer, isIntegerInCpp = cppValue.getType() == Types::Integer;
    const auto isOther = isInteger != isIntegerInCpp || (isInteger && value.toInt() != cppValue.toInt());
    cpp.addValue (op, value, hasOddRemainder || isOther);
}

Statement::Ptr ConstExprEvaluator::foldOperator (BaseCompiler& compiler, const TwoSidedOperator& op)
{
    const auto& left = op.getLeft();
    const auto& right = op.getRight();

    if (! left.isConstExpr() || ! right.isConstExpr())
        return nullptr;

    const auto value = evalBinaryOp (left.getConstExprValue(), right.getConstExprValue(), op.op);

    if (compiler.cppText != nullptr && ! value.isVoid())
        compareWithCpp (*compiler.cppText, op, value);

    return value.isVoid() ? nullptr : new Immediate (left.location, value);
}

/** For operators with a constant on one side. */
Statement::Ptr ConstExprEvaluator::foldLogicalOp (BinaryOp& op)
{
    auto& left = op.getLeft();
    auto& right = op.getRight();

    if (! left.isConstExpr() && (! right.isConstExpr() || hasSideEffects (left)))
        return nullptr;

    const auto constant = (left.isConstExpr() ? left : right).getConstExprValue().toInt();

    if (op.op == Token::logicalAnd ? constant == 0 : constant == 1)
        return new Immediate (op.location, TypedValue (constant));

    return left.isConstExpr() ? right : left;
}

//==============================================================================
TypedValue ConstExprEvaluator::evalBinaryOp (const TypedValue& left, const TypedValue& right, Token op)
{
    const auto a = left.toDouble(), b = right.toDouble();
    double result = 0.0;

    switch (op)
    {
        case Token::plus:                   result = a + b; break;
        case Token::minus:                  result = a - b; break;
        case Token::times:                  result = a * b; break;
        case Token::divide:                 result = a / b; break;

        case Token::modulo:
            if (right.toInt() == 0)
                return {};

            result = right.toInt() == -1 ? 0 : left.toInt() % right.toInt();       // which would trap for the smallest int
            break;

        case Token::logicalAnd:             return TypedValue (left.toInt() != 0 && right.toInt() != 0 ? 1 : 0);
        case Token::logicalOr:              return TypedValue (left.toInt() != 0 || right.toInt() != 0 ? 1 : 0);
        case Token::greaterThan:            return TypedValue (a > b ? 1 : 0);
        case Token::greaterThanOrEqual:     return TypedValue (a >= b ? 1 : 0);
        case Token::lessThan:               return TypedValue (a < b ? 1 : 0);
        case Token::lessThanOrEqual:        return TypedValue (a <= b ? 1 : 0);
        case Token::equals:                 return TypedValue (a == b ? 1 : 0);
        case Token::notEquals:              return TypedValue (a != b ? 1 : 0);
        default:                            return {};
    }

    // Results that don't fit are left to the program, which wraps them around.
    if (left.getType() == Types::Integer && ! (std::abs (result) < 2147483648.0))
        return {};

    return TypedValue (result).convertedTo (left.getType());
}

template <typename Number>
static TypedValue callMathFunction (const FunctionEntry& f, const std::vector<TypedValue>& a, Number (*get) (const TypedValue&))
{
    switch (a.size())
    {
        case 1:     return TypedValue (f.call<Number> (get (a[0])));
        case 2:     return TypedValue (f.call<Number> (get (a[0]), get (a[1])));
        case 3:     return TypedValue (f.call<Number> (get (a[0]), get (a[1]), get (a[2])));
        default:    return {};
    }
}

TypedValue ConstExprEvaluator::evalConstMathFunction (FunctionCall& call)
{
    if (call.callType != FunctionCall::CallType::ApiFunction || call.getNumArguments() == 0)
        return {};

    std::vector<TypedValue> values;
    std::vector<TypeDescriptor> types;

    for (int i = 0; i < call.getNumArguments(); ++i)
    {
        if (! call.getArgument (i).isConstExpr())
            return {};

        values.push_back (call.getArgument (i).getConstExprValue());
        types.push_back (values.back().getType());
    }

    std::vector<FunctionEntry> candidates;
    MathFunctions::getInstance().addMatchingFunctions (candidates, call.function.id);

    for (const auto& f : candidates)
    {
        if (! f.matchesArgumentTypes (types))
            continue;

        switch (f.returnType.typeId)
        {
            case Types::Integer:    return callMathFunction<int> (f, values, [] (const TypedValue& v) { return v.toInt(); });
            case Types::Float:      return callMathFunction<float> (f, values, [] (const TypedValue& v) { return v.toFloat(); });
            default:                return callMathFunction<double> (f, values, [] (const TypedValue& v) { return v.toDouble(); });
        }
    }

    return {};
}

void ConstExprEvaluator::warnAboutConstant (BaseCompiler& compiler, BaseScope& scope, Assignment& assignment)
{
    const auto* const target = dynamic_cast<VariableReference*> (&assignment.getTarget());

    if (! compiler.isLogging (BaseCompiler::Warning) || target == nullptr || target->variable == nullptr || ! assignment.getValue().isConstExpr()
        || scope.scopeType == BaseScope::ScopeType::Class || target->getType().isConst || ! assignment.isFirstAssignment)
        return;

    Statement* root = &assignment;
    int numWrites = 0;

    while (root->getParent() != nullptr)
        root = root->getParent();

    root->forEachRecursive ([&] (Statement& s)
    {
        const auto* const reference = dynamic_cast<VariableReference*> (&s);
        numWrites += reference != nullptr && reference->variable == target->variable && mayBeChanged (*reference) ? 1 : 0;
        return numWrites > 1;
    });

    if (numWrites == 1)
        assignment.logMessage (compiler, BaseCompiler::Warning, "const value is declared as non-const");
}

} // namespace snex::jit
