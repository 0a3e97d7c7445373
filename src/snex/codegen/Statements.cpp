#include "snex/codegen/FunctionGenerator.h"

#include "snex/runtime/GlobalScope.h"
#include "snex/types/DynType.h"

namespace snex::jit
{

using namespace Operations;
using namespace asmjit;

void FunctionGenerator::visit (SyntaxTree& tree)
{
    runChildren (tree);
}

void FunctionGenerator::visit (StatementBlock& block)
{
    const auto numVariablesBefore = namedVariables.size();

    if (block.isInlinedFunction)
        runInlinedFunction (block);
    else
        runChildren (block);

    namedVariables.resize (numVariablesBefore);
}

void FunctionGenerator::runInlinedFunction (StatementBlock& block)
{
    const auto kind = getKind (block.returnType);
    const InlinedFunction inlined { &block, cc.newLabel(), kind != ValueKind::None ? gen.newRegister (kind) : Reg() };
    inlinedFunctions.push_back (inlined);

    // They come last to first, and the object behind them. A call evaluates them in the opposite order.
    int numArguments = 0;

    while (dynamic_cast<InlinedArgument*> (block.getChild (numArguments)) != nullptr)
        ++numArguments;

    for (int i = numArguments - 1; i >= 0; --i)
        run (*block.getChild (i));

    for (int i = numArguments; i < block.getNumChildren(); ++i)
        run (*block.getChild (i));

    cc.bind (inlined.end);
    inlinedFunctions.pop_back();
    result = { inlined.result, true };
}

void FunctionGenerator::visit (InlinedArgument& argument)
{
    auto& value = *argument.getExpression (0);
    auto& variable = *argument.variable;
    const auto& type = argument.symbol.type;

    // Only a breakpoint asks for the variable then.
    if (value.isConstExpr() && ! argument.isWritten && ! canBeAborted)
        return;

    if (type.isRef)
    {
        bindReference (variable, value);
    }
    else if (getKind (type) == ValueKind::Address && type.isComplex())
    {
        const auto copy = reserve (type.getSize());
        getVariablePlace (variable) = copy;
        assignCopy (copy, type, value);
    }
    else
    {
        define (variable, evaluate (value));
    }
}

void FunctionGenerator::visit (ReturnStatement& statement)
{
    auto* const value = statement.getExpression (0);
    const auto kind = getKind (statement.getType());

    if (const auto* const block = statement.findInlinedFunction())
    {
        const auto inlined = *std::find_if (inlinedFunctions.rbegin(), inlinedFunctions.rend(), [&] (const auto& f) { return f.block == block; });

        if (kind != ValueKind::None)
            gen.move (inlined.result, evaluate (*value), kind);
        else if (value != nullptr)
            run (*value);

        if (block->getChild (block->getNumChildren() - 1) != &statement)
            cc.jmp (inlined.end);
    }
    else if (kind == ValueKind::None)
    {
        cc.ret();
    }
    else if (statement.getType().isComplex())
    {
        cc.ret (gen.getAddress (getMemory (*value)));
    }
    else
    {
        cc.ret (gen.toRegister (evaluate (*value), kind));
    }
}

//==============================================================================
void FunctionGenerator::visit (Assignment& assignment)
{
    auto& value = assignment.getValue();
    auto& target = assignment.getTarget();
    const auto type = target.getType();
    const auto kind = getKind (type);

    if (assignment.isFirstAssignment)
    {
        auto& variable = *static_cast<VariableReference&> (target).variable;
        return type.isRef ? bindReference (variable, value) : define (variable, evaluate (value));
    }

    if (const auto* const wrap = type.as<WrapType>())
    {
        const auto isCopy = value.getType().isComplex();

        if (! isCopy && countWrap (target, *wrap, value))
            return;

        const auto number = hold (isCopy ? loadWrap (value) : evaluate (value), ValueKind::Integer, target);
        const auto place = getPlace (target);
        return isCopy && ! wrap->isIndex() ? store (place, number, ValueKind::Integer) : assignWrap (place, *wrap, number);
    }

    if (kind == ValueKind::Address && type.isComplex())
        return assignObject (getPlace (target), type, value);

    const auto newValue = hold (kind == ValueKind::Float4 ? evaluateLanes (value) : evaluate (value), kind, target);
    const auto place = getBriefPlace (target);

    if (assignment.assignmentType == Token::assign)
        return store (place, newValue, kind);

    // In a register, the variable itself is the target.
    const auto* const loopRegister = place.isRegister() ? nullptr : findLoopRegister (place.member);
    const auto reg = place.isRegister() ? place.reg : loopRegister != nullptr ? loopRegister->reg : gen.toOwnRegister (load (place, type), kind);
    gen.calculate (assignment.assignmentType, reg, newValue, kind);

    if (! place.isRegister() && (loopRegister == nullptr || ! loopRegister->isStoredLate))
        gen.store (place.memory, { reg }, kind);
}

void FunctionGenerator::visit (ComplexTypeDefinition& definition)
{
    auto* const value = definition.getExpression (0);
    const auto& type = definition.type;

    for (const auto& variable : definition.variables)
    {
        if (type.isRef)
        {
            bindReference (*variable, *value);
        }
        else if (type.isFloat4() && value != nullptr)
        {
            define (*variable, evaluateLanes (*value));
        }
        else if (type.isFloat4())
        {
            const auto memory = reserve (type.getSize());
            initialise (memory, *type.complexType, *definition.initValues);
            define (*variable, { memory.memory });
        }
        else
        {
            const auto place = reserve (type.getSize());

            if (const auto* const wrap = type.as<WrapType>(); wrap != nullptr && value != nullptr && ! value->getType().isComplex())
                assignWrap (place, *wrap, evaluate (*value));
            else if (value != nullptr)
                assignObject (place, type, *value);
            else
                initialise (place, *type.complexType, *definition.initValues);

            getVariablePlace (*variable) = place;
        }
    }
}

//==============================================================================
/** Whether a value can only be 0 or 1. */
static bool isBoolean (const Expression& expression)
{
    if (dynamic_cast<const Compare*> (&expression) != nullptr)
        return true;

    const auto* const op = dynamic_cast<const BinaryOp*> (&expression);
    return op != nullptr && op->isLogical() && isBoolean (op->getLeft()) && isBoolean (op->getRight());
}

void FunctionGenerator::jumpIfFalse (Expression& condition, const Label& target)
{
    gen.comment ("Branch test");

    if (auto* const compare = dynamic_cast<Compare*> (&condition))
    {
        const auto kind = getKind (compare->getLeft().getType());
        const auto left = gen.toRegister (hold (evaluate (compare->getLeft()), kind, compare->getRight()), kind);
        const auto isTrue = gen.compare (compare->op, left, evaluate (compare->getRight()), kind);
        cc.j (x86::negateCond (isTrue), target);
    }
    else if (auto* const op = dynamic_cast<BinaryOp*> (&condition); op != nullptr && isBoolean (*op))
    {
        if (op->op == Token::logicalAnd)
        {
            jumpIfFalse (op->getLeft(), target);
            jumpIfFalse (op->getRight(), target);
        }
        else
        {
            const auto right = cc.newLabel(), isTrue = cc.newLabel();
            jumpIfFalse (op->getLeft(), right);
            cc.jmp (isTrue);
            cc.bind (right);
            jumpIfFalse (op->getRight(), target);
            cc.bind (isTrue);
        }
    }
    else
    {
        const auto value = gen.toRegister (evaluate (condition), ValueKind::Integer).as<Gp>();
        cc.test (value, value);
        cc.jz (target);
    }
}

void FunctionGenerator::visit (IfStatement& statement)
{
    const auto otherwise = cc.newLabel(), end = cc.newLabel();

    jumpIfFalse (statement.getCondition(), otherwise);
    gen.comment ("true branch");
    run (statement.getTrueBranch());

    if (auto* const falseBranch = statement.getFalseBranch())
    {
        cc.jmp (end);
        cc.bind (otherwise);
        gen.comment ("false branch");
        run (*falseBranch);
    }
    else
    {
        cc.bind (otherwise);
    }

    cc.bind (end);
}

//==============================================================================
/** Ends the loops of a program that was halted: another thread waits for its end. */
void FunctionGenerator::checkAbortFlag()
{
    if (! canBeAborted)
        return;

    const auto flag = cc.newGpq();
    const auto goOn = cc.newLabel();

    cc.mov (flag, (uint64_t) &compiler.globalScope.breakpointHandler.abortFlag);
    cc.cmp (x86::byte_ptr (flag), 0);
    cc.je (goOn);

    if (const auto kind = getKind (function.data.returnType); kind == ValueKind::None)
    {
        cc.ret();
    }
    else
    {
        const auto zero = gen.newRegister (kind);

        if (kind == ValueKind::Integer || kind == ValueKind::Address)
            cc.mov (zero.as<Gp>(), 0);
        else
            cc.xorps (zero.as<x86::Xmm>(), zero.as<x86::Xmm>());

        cc.ret (zero);
    }

    cc.bind (goOn);
}

/** Loads the address of the first element, and the one behind the last. Jumps when there are none. */
void FunctionGenerator::loadElements (Loop& loop, const Gp& first, const Gp& end, const Label& ifEmpty)
{
    auto& container = loop.getContainer();
    const auto stride = (int64_t) loop.iterator.type.getStride();

    if (loop.kind == Loop::LoopKind::Span)
    {
        cc.lea (first, getMemory (container));
        cc.lea (end, x86::ptr (first, (int32_t) (stride * container.getType().as<SpanType>()->size)));
        return;
    }

    const auto view = loop.kind == Loop::LoopKind::Dyn ? gen.getAddress (getMemory (container)) : getBlock (container);
    cc.movsxd (end, x86::dword_ptr (view, 4));
    cc.mov (first, x86::qword_ptr (view, 8));
    cc.imul (end, end, stride);
    cc.add (end, first);
    cc.cmp (first, end);
    cc.jae (ifEmpty);
}

void FunctionGenerator::visit (Loop& loop)
{
    const auto type = loop.iterator.type;
    const auto kind = getKind (type);
    const auto element = cc.newGpq(), elementsEnd = cc.newGpq();

    const LoopLabels labels { &loop, cc.newLabel(), cc.newLabel() };
    const auto start = cc.newLabel(), nothingToDo = cc.newLabel();
    loadElements (loop, element, elementsEnd, nothingToDo);

    const auto numRegistersBefore = loopRegisters.size(), numBroadcastsBefore = broadcasts.size(), numVariablesBefore = namedVariables.size();
    keepMembersInRegisters (loop);
    broadcastBeforeLoop (loop);
    loops.push_back (labels);

    const auto isCopy = kind != ValueKind::Address;
    const auto memory = x86::ptr (element);

    gen.alignLoop();
    gen.comment ("loop {");
    cc.bind (start);
    checkAbortFlag();

    if (isCopy)
        define (*loop.variable, loop.loadIterator ? Value { memory } : Value());
    else
        getVariablePlace (*loop.variable).memory = memory;

    run (loop.getBody());
    cc.bind (labels.continuePoint);

    if (isCopy && loop.changesElements)
        gen.store (memory, load (getVariablePlace (*loop.variable), type), kind);

    cc.add (element, (int64_t) type.getStride());
    cc.cmp (element, elementsEnd);
    gen.comment ("loop }");
    cc.jb (start);
    cc.bind (labels.end);

    for (auto i = numRegistersBefore; i < loopRegisters.size(); ++i)
        if (loopRegisters[i].isStoredLate)
            store (loopRegisters[i]);

    cc.bind (nothingToDo);

    loops.pop_back();
    loopRegisters.resize (numRegistersBefore);
    broadcasts.resize (numBroadcastsBefore);
    namedVariables.resize (numVariablesBefore);
}

void FunctionGenerator::visit (ControlFlowStatement& statement)
{
    const auto labels = std::find_if (loops.rbegin(), loops.rend(), [&] (const auto& l) { return l.loop == statement.parentLoop; });
    cc.jmp (statement.isBreak ? labels->end : labels->continuePoint);
}

//==============================================================================
void FunctionGenerator::storeWatchedVariables (FunctionCall& call)
{
    static const NamespacedIdentifier stop = NamespacedIdentifier ("Console").getChildId ("stop");

    if (call.function.id != stop)
        return;

    auto& handler = compiler.globalScope.breakpointHandler;
    const auto address = cc.newGpq();

    const auto storeValue = [&] (const Variable& variable, const Place& place, bool isOfClass)
    {
        const auto& type = variable.getType();

        if (auto* const value = Types::isNumber (type.typeId) ? handler.watch (variable.symbol, isOfClass) : nullptr)
        {
            cc.mov (address, (uint64_t) value->getNumberAddress());
            gen.store (x86::ptr (address), load (place, type), getKind (type));
        }
    };

    for (auto* const variable : namedVariables)
        storeValue (*variable, getVariablePlace (*variable), false);

    for (const auto* const member : classScope.rootData->getMembers())
        storeValue (*member, { {}, x86::ptr (classData, (int32_t) member->position), (int64_t) member->position }, true);

    cc.mov (address, (uint64_t) &handler.line);
    cc.mov (x86::dword_ptr (address), call.location.getLineNumber());
}

} // namespace snex::jit
