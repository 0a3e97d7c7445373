#include "snex/codegen/FunctionGenerator.h"

#include "snex/types/DynType.h"

namespace snex::jit
{

using namespace Operations;
using namespace asmjit;

void FunctionGenerator::visit (InlinedParameter& e)         { readPlace (e); }
void FunctionGenerator::visit (DotOperator& e)              { readPlace (e); }
void FunctionGenerator::visit (CastedSimd& e)               { readPlace (e); }
void FunctionGenerator::visit (MemoryReference& e)          { readPlace (e); }

void FunctionGenerator::visit (VariableReference& e)
{
    // The name of a built-in object, such as "Math;", is no value.
    if (e.variable != nullptr)
        readPlace (e);
}

void FunctionGenerator::visit (Subscript& subscript)
{
    auto& container = *subscript.getExpression (0);

    // A float4 may be in a register. Then the lane moves to the front.
    if (const auto place = subscript.kind == Subscript::Kind::Span && container.getType().isFloat4() ? getPlace (container) : Place(); place.isRegister())
    {
        const auto lane = gen.toOwnRegister ({ place.reg }, ValueKind::Float4);
        const auto index = subscript.getExpression (1)->getConstExprValue().toInt();

        if (index != 0)
            cc.shufps (lane.as<x86::Xmm>(), lane.as<x86::Xmm>(), index);

        result = { lane, true };
        return;
    }

    readPlace (subscript);
}

/** A float4, or a number in all its lanes. */
Value FunctionGenerator::evaluateLanes (Expression& expression)
{
    if (expression.getType().isFloat4())
        return evaluate (expression);

    if (expression.isConstExpr())
    {
        std::array<float, 4> lanes;
        lanes.fill (expression.getConstExprValue().toFloat());
        return { cc.newConst (ConstPoolScope::kLocal, lanes.data(), sizeof (lanes)) };
    }

    for (const auto& broadcast : broadcasts)
        if (broadcast.variable == findVariable (expression))
            return { broadcast.lanes };

    const auto lanes = gen.newRegister (ValueKind::Float4);
    gen.broadcast (lanes, evaluate (expression));
    return { lanes, true };
}

void FunctionGenerator::visit (BinaryOp& op)
{
    if (op.isLogical())
        return evaluateLogicalOp (op);

    const auto kind = getKind (op.getType());
    auto left = hold (evaluate (op.getLeft()), kind, op.getRight());
    auto right = kind == ValueKind::Float4 ? evaluateLanes (op.getRight()) : evaluate (op.getRight());

    // The result takes the place of an operand that nobody needs any more.
    if ((op.op == Token::plus || op.op == Token::times) && right.isRegister() && right.isOwn && ! (left.isRegister() && left.isOwn))
        std::swap (left, right);

    const auto target = gen.toOwnRegister (left, kind);
    gen.calculate (op.op, target, right, kind);
    result = { target, true };
}

void FunctionGenerator::evaluateLogicalOp (BinaryOp& op)
{
    const auto value = gen.newRegister (ValueKind::Integer).as<Gp>();
    const auto end = cc.newLabel();

    gen.move (value, evaluate (op.getLeft()), ValueKind::Integer);
    gen.comment ("short circuit test");
    cc.cmp (value, op.op == Token::logicalAnd ? 0 : 1);
    cc.je (end);

    const auto right = evaluate (op.getRight());
    cc.emit (op.op == Token::logicalAnd ? x86::Inst::kIdAnd : x86::Inst::kIdOr, value, right.operand);

    gen.comment ("Short circuit path");
    cc.bind (end);
    result = { value, true };
}

void FunctionGenerator::visit (Compare& compare)
{
    const auto kind = getKind (compare.getLeft().getType());
    const auto left = gen.toRegister (hold (evaluate (compare.getLeft()), kind, compare.getRight()), kind);
    const auto condition = gen.compare (compare.op, left, evaluate (compare.getRight()), kind);

    const auto value = cc.newGpd();
    cc.set (condition, value.r8());
    cc.movzx (value, value.r8());
    result = { value, true };
}

void FunctionGenerator::visit (LogicalNot& op)
{
    const auto value = gen.toOwnRegister (evaluate (*op.getExpression (0)), ValueKind::Integer);
    cc.xor_ (value.as<Gp>(), 1);
    result = { value, true };
}

void FunctionGenerator::visit (TernaryOp& op)
{
    const auto kind = getKind (op.getType());
    const auto value = gen.newRegister (kind);
    const auto otherwise = cc.newLabel(), end = cc.newLabel();

    jumpIfFalse (*op.getExpression (0), otherwise);
    gen.comment ("true branch");
    gen.move (value, evaluate (*op.getExpression (1)), kind);
    cc.jmp (end);

    cc.bind (otherwise);
    gen.comment ("false branch");
    gen.move (value, evaluate (*op.getExpression (2)), kind);

    cc.bind (end);
    result = { value, true };
}

void FunctionGenerator::visit (Cast& cast)
{
    auto& source = *cast.getExpression (0);
    const auto type = source.getType();
    const auto target = getKind (cast.targetType);
    const auto value = gen.newRegister (target);

    if (type.isComplex())
        gen.convert (value, target, loadWrap (source), ValueKind::Integer);
    else
        gen.convert (value, target, evaluate (source), getKind (type));

    result = { value, true };
}

void FunctionGenerator::visit (Negation& negation)
{
    const auto kind = getKind (negation.getType());
    const auto value = gen.toOwnRegister (evaluate (*negation.getExpression (0)), kind);

    if (kind == ValueKind::Integer)
        cc.neg (value.as<Gp>());
    else
        gen.calculate (Token::times, value, gen.makeConstant (TypedValue (-1.0).convertedTo (negation.getType().typeId)), kind);

    result = { value, true };
}

void FunctionGenerator::visit (Increment& increment)
{
    const auto place = getPlace (*increment.getExpression (0));
    const auto before = load (place, Types::Integer);
    const auto old = increment.isPre ? Value() : Value { gen.toOwnRegister (before, ValueKind::Integer), true };

    const auto value = cc.newGpd();
    gen.move (value, increment.isPre ? before : old, ValueKind::Integer);
    cc.add (value, increment.isDecrement ? -1 : 1);
    store (place, { value }, ValueKind::Integer);
    result = increment.isPre ? Value { value, true } : old;
}

//==============================================================================
void FunctionGenerator::visit (FunctionCall& call)
{
    if (const auto* const function = call.getObject(); function != nullptr && function->getType().as<DynType>() != nullptr)
    {
        // The only function that a dyn has is that for its size.
        const auto size = cc.newGpd();
        cc.mov (size, x86::dword_ptr (gen.getAddress (getMemory (*call.getObject())), 4));
        result = { size, true };
        return;
    }

    call.findFunctionPointer();
    const auto& f = call.function;

    if (! f.isCompiled && f.inliner != nullptr && f.inliner->asmInliner != nullptr)
        callInliner (call);
    else
        callFunction (call);

    // Functions without an object get their arguments by value, but for those of the program.
    if (f.isCompiled || call.getObject() != nullptr)
        reloadLoopRegisters();
}

/** @returns a number, or an address. Registers of variables are put into memory for that */
Operand FunctionGenerator::passArgument (FunctionCall& call, int index, std::vector<Spill>& spills)
{
    auto& argument = call.getArgument (index);
    const auto type = argument.getType();
    const auto kind = getKind (type);

    if (call.function.args[(size_t) index].type.isRef)
    {
        const auto place = getPlace (argument);

        if (! place.isRegister())
            return gen.getAddress (place.memory);

        for (const auto& spill : spills)
            if (spill.reg == place.reg)
                return gen.getAddress (spill.memory);

        const auto memory = cc.newStack (16, 16);
        spills.push_back ({ place.reg, memory, kind });
        return gen.getAddress (memory);
    }

    if (type.isComplex())
    {
        // The function works on a copy.
        const auto copy = reserve (type.getSize());

        if (kind == ValueKind::Float4)
            gen.store (copy.memory, evaluate (argument), kind);
        else
            assignCopy (copy, type, argument);

        return gen.getAddress (copy.memory);
    }

    return gen.toOwnRegister (evaluate (argument), kind);
}

/** Comes after all arguments, which may still change the variables. */
void FunctionGenerator::storeSpills (const std::vector<Spill>& spills)
{
    for (const auto& spill : spills)
    {
        gen.comment ("arg reference -> stack");
        gen.store (spill.memory, { spill.reg }, spill.kind);
    }
}

void FunctionGenerator::callFunction (FunctionCall& call)
{
    const auto& f = call.function;
    const auto hasObject = call.getObject() != nullptr;
    std::vector<Operand> arguments;
    std::vector<Spill> spills;

    if (f.isCompiled)
    {
        arguments.push_back (classData);
    }
    else if (f.object != nullptr && ! hasObject)
    {
        const auto nativeObject = cc.newGpq();
        gen.comment ("Push function object");
        cc.mov (nativeObject, (uint64_t) f.object);
        arguments.push_back (nativeObject);
    }

    if (hasObject)
        arguments.push_back (gen.getAddress (getMemory (*call.getObject())));

    for (int i = 0; i < call.getNumArguments(); ++i)
        arguments.push_back (passArgument (call, i, spills));

    storeSpills (spills);

    if (canBeAborted)
        storeWatchedVariables (call);

    gen.needFixedRegisters();
    InvokeNode* node = nullptr;
    cc.invoke (&node, (uint64_t) f.function, createSignature (f, hasObject));
    node->setInlineComment ((char*) cc._dataZone.dup (f.id.id.toString().toRawUTF8(), f.id.id.toString().getNumBytesAsUTF8(), true));

    for (size_t i = 0; i < arguments.size(); ++i)
        node->setArg (i, CodeBuilder::asRegister (arguments[i]));

    Value returned;

    if (const auto kind = getKind (f.returnType); kind != ValueKind::None)
    {
        returned = { gen.newRegister (kind), true };
        node->setRet (0, CodeBuilder::asRegister (returned.operand));
    }

    for (const auto& spill : spills)
        gen.move (spill.reg, { spill.memory }, spill.kind);

    result = returned;
}

void FunctionGenerator::callInliner (FunctionCall& call)
{
    AsmInlineData data (gen);
    data.templateParameters = call.function.templateParameters;
    std::vector<Spill> spills;

    if (auto* const owner = call.getObject())
    {
        data.object = getMemory (*owner);
        data.objectType = owner->getType().complexType.get();
    }

    for (int i = 0; i < call.getNumArguments(); ++i)
        data.args.push_back ({ passArgument (call, i, spills), true });

    storeSpills (spills);

    if (const auto r = call.function.inliner->process (data); r.failed())
        call.throwError (r.getErrorMessage());

    for (const auto& spill : spills)
        gen.move (spill.reg, { spill.memory }, spill.kind);

    result = data.target;
}

} // namespace snex::jit
