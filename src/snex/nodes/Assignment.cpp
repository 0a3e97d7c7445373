#include "snex/nodes/Assignment.h"

#include "snex/nodes/Access.h"
#include "snex/runtime/ClassScope.h"
#include "snex/types/DynType.h"
#include "snex/types/WrapType.h"

namespace snex::jit::Operations
{

Assignment::Assignment (const CodeLocation& l, Expression::Ptr target, Token type, Expression::Ptr value, bool isFirst)
    : Expression (l), assignmentType (type), isFirstAssignment (isFirst)
{
    addStatement (value.get());
    addStatement (target.get());
}

Statement::Ptr Assignment::clone() const
{
    return new Assignment (location, cloneExpression (1), assignmentType, cloneExpression (0), isFirstAssignment);
}

juce::ValueTree Assignment::toValueTree() const
{
    auto tree = Expression::toValueTree();
    tree.setProperty ("First", isFirstAssignment, nullptr);
    tree.setProperty ("AssignmentType", getText (assignmentType), nullptr);
    return tree;
}

std::vector<NamespacedIdentifier> Assignment::getInstanceIds() const
{
    return { static_cast<VariableReference&> (getTarget()).symbol.id };
}

Assignment::TargetKind Assignment::getTargetKind() const
{
    const auto& target = getTarget();

    if (const auto* const symbol = dynamic_cast<const SymbolStatement*> (&target))
        return symbol->getSymbol().type.isRef ? TargetKind::Reference : TargetKind::Variable;

    if (dynamic_cast<const MemoryReference*> (&target) != nullptr)
        return TargetKind::Reference;

    if (dynamic_cast<const Subscript*> (&target) != nullptr)
        return TargetKind::Subscript;

    return dynamic_cast<const DotOperator*> (&target) != nullptr ? TargetKind::ClassMember : TargetKind::Other;
}

//==============================================================================
void Assignment::processChildren (BaseCompiler& compiler, BaseScope& scope)
{
    // A member needs its place before the target can find it.
    if (compiler.getCurrentPass() == Pass::bindNames && scope.scopeType == BaseScope::ScopeType::Class)
    {
        const auto& symbol = static_cast<VariableReference&> (getTarget()).symbol;

        if (symbol.type.isRef)
            throwError ("Can't define a reference here");

        addToClass (compiler, scope.getClassScope(), symbol, location);
    }

    Expression::processChildren (compiler, scope);
}

void Assignment::work (BaseCompiler& compiler, BaseScope& scope)
{
    switch (compiler.getCurrentPass())
    {
        case Pass::initialiseData:
            if (scope.scopeType == BaseScope::ScopeType::Class)
                initialiseMember (scope);

            break;

        case Pass::resolveSymbols:
            if (! isFirstAssignment && (! getTarget().isPlace() || (getTargetKind() <= TargetKind::Reference && getTarget().getType().isConst)))
                throwError ("Can't change constant variable");

            break;

        case Pass::checkTypes:
            checkTypes (compiler);
            break;

        default:
            break;
    }
}

void Assignment::initialiseMember (BaseScope& scope)
{
    const auto& symbol = static_cast<VariableReference&> (getTarget()).symbol;
    const InitialiserList::Ptr list (new InitialiserList (getValue().getConstExprValue()));
    auto& classScope = scope.getClassScope();

    if (classScope.structType != nullptr)
    {
        if (classScope.structType->findMember (symbol.id) == nullptr)
            throwError ("Can't initialise default value");

        classScope.structType->setDefaultList (symbol.id.id, list);
    }
    else if (const auto result = classScope.rootData->initData (symbol, *list); result.failed())
    {
        const auto hint = describeOtherNumber (symbol.id.id, symbol.type.typeId, getValue().getConstExprValue());
        throwError (hint.isNotEmpty() ? hint : result.getErrorMessage());
    }
}

void Assignment::checkTypes (BaseCompiler& compiler)
{
    if (auto* const member = dynamic_cast<DotOperator*> (&getTarget()); member != nullptr && member->getObject().getType().isConst)
        throwError ("Can't modify const object");

    const auto targetType = getTarget().getType(), valueType = getValue().getType();

    if (valueType.isVoid() || valueType.isDynamic())
        throwError ("Can't cast " + valueType.toString() + " to " + targetType.toString());

    // Variables that outlive the call must not keep blocks, which belong to the caller.
    if (targetType.typeId == Types::Block)
    {
        const auto* const reference = dynamic_cast<VariableReference*> (&getTarget());
        const auto isElement = reference != nullptr && reference->variable->home == Variable::Home::loopIterator;

        if (isElement || (reference == nullptr && dynamic_cast<InlinedParameter*> (&getTarget()) == nullptr))
            throwError ("Can't keep a block");
    }

    if (assignmentType != Token::assign && targetType.as<WrapType>() != nullptr)
        throwError ("Can't use " + juce::String (getText (assignmentType)) + "= with a wrap: write i = i + 1");

    if (assignmentType != Token::assign && ! Types::isNumber (targetType.typeId) && ! targetType.isFloat4())
        throwError ("Can't cast " + targetType.toString() + " to int");

    if (targetType.isFloat4())
    {
        if (assignmentType == Token::modulo)
            throwError ("Can't use % with float4");

        if (! valueType.isFloat4())
            setTypeForChild (compiler, 0, Types::Float);

        return;
    }

    if (const auto functions = targetType.isComplex() ? targetType.complexType->getFunctionClass() : nullptr)
        overloadedAssignOp = functions->getSpecialFunction (FunctionClass::SpecialFunctionKind::Assign, targetType, { targetType, valueType });

    if (auto* const dyn = targetType.as<DynType>())
    {
        if (! getValue().isPlace() || ! dyn->addView (valueType))
            throwError ("Can't assign" + valueType.toString() + " to " + targetType.toString());
    }

    if (! overloadedAssignOp.isCallable())
    {
        noteDivision (compiler, assignmentType, 0, targetType.typeId);
        setTypeForChild (compiler, 0, targetType);
    }

    if (isFirstAssignment && targetType.isRef && ! getValue().isPlace())
    {
        if (! targetType.isConst)
            throwError ("Can't use rvalues for reference parameters");

        // A const reference to a mere value becomes a variable that holds it.
        auto& target = static_cast<VariableReference&> (getTarget());
        target.symbol.type.isRef = target.variable->symbol.type.isRef = false;
    }
}

} // namespace snex::jit::Operations
