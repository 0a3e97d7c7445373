#include "snex/codegen/FunctionGenerator.h"

#include "snex/optimise/SideEffects.h"
#include "snex/types/DynType.h"
#include "snex/types/WrapType.h"

namespace snex::jit
{

using namespace Operations;

/** Where in the class data a member lies, if that is known before any code runs. */
std::optional<size_t> FunctionGenerator::findMember (Expression& expression) const
{
    const auto addOffset = [&] (size_t offset) -> std::optional<size_t>
    {
        const auto start = findMember (*expression.getExpression (0));
        return start.has_value() ? std::optional (*start + offset) : std::nullopt;
    };

    if (const auto* const reference = dynamic_cast<VariableReference*> (&expression))
    {
        const auto& variable = *reference->variable;

        if (variable.home == Variable::Home::classData)
            return variable.position;

        if (variable.slot >= 0 && places[(size_t) variable.slot].member >= 0)
            return (size_t) places[(size_t) variable.slot].member;
    }

    if (const auto* const parameter = dynamic_cast<InlinedParameter*> (&expression); parameter != nullptr && parameter->getType().isRef)
        return findMember (*parameter->argument->getExpression (0));

    if (const auto* const dot = dynamic_cast<DotOperator*> (&expression))
        return addOffset (dot->memberOffset);

    if (const auto* const reference = dynamic_cast<MemoryReference*> (&expression))
        return addOffset ((size_t) reference->offset);

    return {};
}

/** Whether a name may stand for any number in memory. */
bool FunctionGenerator::isUnknownNumber (Expression& expression) const
{
    if (const auto* const parameter = dynamic_cast<InlinedParameter*> (&expression))
        return parameter->getType().isRef && isUnknownNumber (*parameter->argument->getExpression (0));

    const auto* const reference = dynamic_cast<VariableReference*> (&expression);

    if (reference == nullptr)
        return true;

    const auto& variable = *reference->variable;
    const auto isInRegister = variable.slot >= 0 && places[(size_t) variable.slot].isRegister();
    return variable.getType().isRef && variable.home != Variable::Home::loopIterator && ! isInRegister;
}

/** Whether a statement may write single lanes of the float4 at that place in the class data: as elements of a span, or of what views one. */
bool FunctionGenerator::mayWriteLanes (Statement& statement, int64_t member) const
{
    const auto* const loop = dynamic_cast<Loop*> (&statement);
    const auto* const assignment = dynamic_cast<Assignment*> (&statement);
    const auto* const subscript = assignment != nullptr && ! assignment->isFirstAssignment ? dynamic_cast<Subscript*> (&assignment->getTarget()) : nullptr;

    auto* container = loop != nullptr && loop->changesElements ? &loop->getContainer() : subscript != nullptr ? subscript->getExpression (0) : nullptr;

    if (container == nullptr || container->getType().typeId == Types::Block)
        return false;

    while (dynamic_cast<Subscript*> (container) != nullptr || dynamic_cast<CastedSimd*> (container) != nullptr)
        container = container->getExpression (0);

    const auto start = container->getType().as<DynType>() == nullptr ? findMember (*container) : std::nullopt;
    return ! start.has_value() || (int64_t) *start == member;
}

/** Whether nothing can read a member of the class by another name, or leave the function, before the loop ends. */
bool FunctionGenerator::canStoreLate (Loop& loop) const
{
    const auto hasReference = std::any_of (function.data.args.begin(), function.data.args.end(), [] (auto& a) { return a.type.isRef; });

    const auto leavesLoop = [&] (ReturnStatement& statement)
    {
        const Statement* left = statement.findInlinedFunction();

        while (left != nullptr && left != &loop)
            left = left->getParent();

        return left == nullptr;
    };

    return ! canBeAborted && ! hasReference && ! loop.getBody().forEachRecursive ([&] (Statement& s)
    {
        const auto* const call = dynamic_cast<FunctionCall*> (&s);
        auto* const end = dynamic_cast<ReturnStatement*> (&s);
        return (call != nullptr && call->callType != FunctionCall::CallType::ApiFunction) || (end != nullptr && leavesLoop (*end));
    });
}

void FunctionGenerator::store (const LoopRegister& r)
{
    gen.comment ("Write class variable");
    gen.store (asmjit::x86::ptr (classData, (int32_t) r.member), { r.reg }, r.kind);
}

void FunctionGenerator::addWrite (LoopWrites& writes, Expression& target, bool storesLate) const
{
    const auto* const wrap = target.getType().as<WrapType>();
    const auto kind = wrap != nullptr ? ValueKind::Integer : getKind (target.getType());
    const auto isObject = kind == ValueKind::Address;
    const auto member = isObject ? std::nullopt : findMember (target);

    if (! member.has_value())
    {
        // Elements of spans and blocks are never members that have a name.
        const auto isName = dynamic_cast<SymbolStatement*> (&target) != nullptr, isElement = dynamic_cast<Subscript*> (&target) != nullptr;
        writes.hasUnknownNumbers = writes.hasUnknownNumbers || (isName && ! isObject && isUnknownNumber (target));
        writes.hasUnknownObjects = writes.hasUnknownObjects || isObject || (! isName && ! isElement);
        return;
    }

    // Lanes are written in memory.
    if (const auto* const variable = findVariable (target); kind == ValueKind::Float4 && (variable == nullptr || isAddressed (*variable)))
        return;

    // Memory without a name of its own is part of an object, which may be read as a whole. So may be the target of a reference.
    const auto* const name = dynamic_cast<VariableReference*> (&target);
    const auto isOwnName = name != nullptr && name->variable->home == Variable::Home::classData;
    const auto isStoredLate = isOwnName && storesLate && kind != ValueKind::Float4;
    writes.members.push_back ({ (int64_t) *member, kind, isStoredLate, wrap != nullptr && wrap->isIndex() ? wrap : nullptr, {} });

    if (wrap != nullptr || ! isOwnName)
        writes.membersOfObjects.push_back ((int64_t) *member);
}

FunctionGenerator::LoopWrites FunctionGenerator::findWrites (Loop& loop) const
{
    LoopWrites writes;
    const auto storesLate = canStoreLate (loop);

    loop.getBody().forEachRecursive ([&] (Statement& s)
    {
        if (const auto* const call = dynamic_cast<FunctionCall*> (&s))
            writes.hasUnknownObjects = writes.hasUnknownObjects || call->getObject() != nullptr;
        else if (auto* const assignment = dynamic_cast<Assignment*> (&s); assignment != nullptr && ! assignment->isFirstAssignment)
            addWrite (writes, assignment->getTarget(), storesLate);
        else if (dynamic_cast<Increment*> (&s) != nullptr)
            addWrite (writes, *s.getExpression (0), storesLate);

        return false;
    });

    return writes;
}

/** Without this, each turn of the loop would wait until what the last one has stored can be loaded again. */
void FunctionGenerator::keepMembersInRegisters (Loop& loop)
{
    constexpr size_t maxRegisters = 24;
    const auto writes = findWrites (loop);

    // Such a write might reach the same member by another name.
    if (writes.hasUnknownNumbers)
        return;

    for (auto member : writes.members)
    {
        const auto& inObjects = writes.membersOfObjects;
        const auto isInObject = std::find (inObjects.begin(), inObjects.end(), member.member) != inObjects.end();

        if (loopRegisters.size() >= maxRegisters || findLoopRegister (member.member) != nullptr || (isInObject && writes.hasUnknownObjects))
            continue;

        if (member.kind == ValueKind::Float4 && loop.forEachRecursive ([&] (Statement& s) { return mayWriteLanes (s, member.member); }))
            continue;

        member.reg = member.index != nullptr ? cc.newGpq().r32() : gen.newRegister (member.kind);
        load (member);
        loopRegisters.push_back (member);
    }
}

FunctionGenerator::LoopRegister* FunctionGenerator::findLoopRegister (int64_t member)
{
    if (member >= 0)
        for (auto& loopRegister : loopRegisters)
            if (loopRegister.member == member)
                return &loopRegister;

    return nullptr;
}

void FunctionGenerator::load (const LoopRegister& r)
{
    gen.move (r.reg, { asmjit::x86::ptr (classData, (int32_t) r.member) }, r.kind);

    // The limit keeps the index within the elements, also if the memory holds another number.
    if (r.index != nullptr)
        limitWrap (r.reg, *r.index);
}

/** A called function may have written the members. */
void FunctionGenerator::reloadLoopRegisters()
{
    for (const auto& r : loopRegisters)
        load (r);
}

/** `w = w + x` counts in the register itself, if a loop has one. Returns false for all else. */
bool FunctionGenerator::countWrap (Expression& target, const WrapType& type, Expression& value)
{
    auto* const sum = dynamic_cast<BinaryOp*> (&value);
    auto* const old = sum != nullptr && sum->op == Token::plus ? dynamic_cast<Cast*> (&sum->getLeft()) : nullptr;
    const auto member = old != nullptr ? findMember (target) : std::nullopt;

    if (! member.has_value() || findMember (*old->getExpression (0)) != member || hasSideEffects (sum->getRight()))
        return false;

    const auto* const loopRegister = findLoopRegister ((int64_t) *member);

    if (loopRegister == nullptr)
        return false;

    gen.calculate (Token::plus, loopRegister->reg, evaluate (sum->getRight()), ValueKind::Integer);
    limitWrap (loopRegister->reg, type);

    if (! loopRegister->isStoredLate)
        store (*loopRegister);

    return true;
}

//==============================================================================
const Variable* FunctionGenerator::findVariable (const Expression& expression)
{
    if (const auto* const reference = dynamic_cast<const VariableReference*> (&expression))
        return reference->variable.get();

    const auto* const parameter = dynamic_cast<const InlinedParameter*> (&expression);
    return parameter != nullptr ? parameter->argument->variable.get() : nullptr;
}

void FunctionGenerator::broadcastBeforeLoop (Loop& loop)
{
    // Functions and references might change any number.
    const auto changesAnything = loop.getBody().forEachRecursive ([] (Statement& s)
    {
        const auto* const call = dynamic_cast<FunctionCall*> (&s);
        const auto* const assignment = dynamic_cast<Assignment*> (&s);
        return (call != nullptr && call->callType != FunctionCall::CallType::ApiFunction)
               || (assignment != nullptr && ! assignment->isFirstAssignment && ! assignment->getTarget().getType().isFloat4());
    });

    if (changesAnything)
        return;

    loop.getBody().forEachRecursive ([this] (Statement& s)
    {
        const auto isOperation = dynamic_cast<BinaryOp*> (&s) != nullptr || dynamic_cast<Assignment*> (&s) != nullptr;

        if (! isOperation || ! s.getType().isFloat4())
            return false;

        auto& number = *s.getExpression (dynamic_cast<BinaryOp*> (&s) != nullptr ? 1 : 0);
        const auto* const variable = findVariable (number);

        // Variables of the loop itself don't exist yet. References may be lanes that it changes.
        if (variable != nullptr && ! variable->getType().isRef && ! number.getType().isFloat4() && (variable->home == Variable::Home::classData || variable->slot >= 0))
        {
            const auto lanes = gen.newRegister (ValueKind::Float4);
            gen.broadcast (lanes, load (getPlace (number), number.getType()));
            broadcasts.push_back ({ variable, lanes });
        }

        return false;
    });
}

} // namespace snex::jit
