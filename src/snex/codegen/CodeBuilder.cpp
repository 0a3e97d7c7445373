#include "snex/codegen/CodeBuilder.h"

namespace snex::jit
{

using namespace asmjit;
namespace Inst = x86::Inst;

ValueKind getKind (Types::TypeId type)
{
    switch (type)
    {
        case Types::Void:
        case Types::Dynamic:    return ValueKind::None;
        case Types::Float:      return ValueKind::Float;
        case Types::Double:     return ValueKind::Double;
        case Types::Integer:    return ValueKind::Integer;
        case Types::Block:
        case Types::Pointer:    break;
    }

    return ValueKind::Address;
}

ValueKind getKind (const TypeDescriptor& type)
{
    return type.isFloat4() ? ValueKind::Float4 : getKind (type.typeId);
}

//==============================================================================
CodeBuilder::Reg CodeBuilder::newRegister (ValueKind kind)
{
    switch (kind)
    {
        case ValueKind::None:
        case ValueKind::Integer:    return cc.newGpd();
        case ValueKind::Float:      return cc.newXmmSs();
        case ValueKind::Double:     return cc.newXmmSd();
        case ValueKind::Float4:     return cc.newXmmPs();
        case ValueKind::Address:    break;
    }

    return cc.newGpq();
}

void CodeBuilder::move (const Reg& target, const Value& source, ValueKind kind)
{
    const auto isMemory = source.isMemory();

    switch (kind)
    {
        case ValueKind::None:       break;
        case ValueKind::Integer:
        case ValueKind::Address:    cc.emit (Inst::kIdMov, target, source.operand); break;
        case ValueKind::Float:      cc.emit (isMemory ? Inst::kIdMovss : Inst::kIdMovaps, target, source.operand); break;
        case ValueKind::Double:     cc.emit (isMemory ? Inst::kIdMovsd : Inst::kIdMovaps, target, source.operand); break;
        case ValueKind::Float4:     cc.emit (isMemory ? Inst::kIdMovups : Inst::kIdMovaps, target, source.operand); break;
    }
}

void CodeBuilder::store (const Mem& target, const Value& source, ValueKind kind)
{
    if (source.isConstant())
    {
        auto sized = target;
        sized.setSize (4);
        cc.emit (Inst::kIdMov, sized, source.operand);
        return;
    }

    const auto value = toRegister (source, kind);

    switch (kind)
    {
        case ValueKind::None:       break;
        case ValueKind::Integer:
        case ValueKind::Address:    cc.emit (Inst::kIdMov, target, value); break;
        case ValueKind::Float:      cc.emit (Inst::kIdMovss, target, value); break;
        case ValueKind::Double:     cc.emit (Inst::kIdMovsd, target, value); break;
        case ValueKind::Float4:     cc.emit (Inst::kIdMovups, target, value); break;
    }
}

CodeBuilder::Reg CodeBuilder::toRegister (const Value& value, ValueKind kind)
{
    return value.isRegister() ? asRegister (value.operand) : toOwnRegister (value, kind);
}

CodeBuilder::Reg CodeBuilder::toOwnRegister (const Value& value, ValueKind kind)
{
    if (value.isRegister() && value.isOwn)
        return asRegister (value.operand);

    const auto copy = newRegister (kind);
    move (copy, value, kind);
    return copy;
}

Value CodeBuilder::makeConstant (const TypedValue& value)
{
    switch (value.getType())
    {
        case Types::Float:      return { cc.newFloatConst (ConstPoolScope::kLocal, value.toFloat()) };
        case Types::Double:     return { cc.newDoubleConst (ConstPoolScope::kLocal, value.toDouble()) };
        default:                return { Imm (value.toInt()) };
    }
}

void CodeBuilder::endFunction (FuncNode& node)
{
    if (usesFixedRegisters)
        node.frame().addDirtyRegs (RegGroup::kGp, node.frame().preservedRegs (RegGroup::kGp) & ~(1u << x86::Gp::kIdSp));

    cc.endFunc();
}

/** Some processors (measured: AMD Zen 5) take up to twice as long for a loop that begins near the start of a cache line and ends in the next
    one. This begins 24 bytes behind the start, which leaves room for a short loop. */
void CodeBuilder::alignLoop()
{
    cc.align (AlignMode::kCode, 64);

    for (const auto boundary : { 16u, 8u })
    {
        cc.nop();
        cc.align (AlignMode::kCode, boundary);
    }
}

CodeBuilder::Gp CodeBuilder::getAddress (const Mem& memory)
{
    const auto address = cc.newGpq();
    cc.lea (address, memory);
    return address;
}

//==============================================================================
void CodeBuilder::calculate (Token op, const Reg& target, const Value& right, ValueKind kind)
{
    if (kind == ValueKind::Integer && (op == Token::divide || op == Token::modulo))
        return divide (op, target.as<Gp>(), right);

    if (op == Token::modulo)
    {
        // The remainder of the whole numbers
        const auto a = cc.newGpd(), b = cc.newGpd();
        convert (a, ValueKind::Integer, { target }, kind);
        convert (b, ValueKind::Integer, right, kind);
        divide (op, a, { b, true });
        return convert (target, kind, { a }, ValueKind::Integer);
    }

    static constexpr Inst::Id instructions[][4] =
    {
        // int           float            double           float4
        { Inst::kIdAdd,  Inst::kIdAddss,  Inst::kIdAddsd,  Inst::kIdAddps },
        { Inst::kIdSub,  Inst::kIdSubss,  Inst::kIdSubsd,  Inst::kIdSubps },
        { Inst::kIdImul, Inst::kIdMulss,  Inst::kIdMulsd,  Inst::kIdMulps },
        { Inst::kIdNone, Inst::kIdDivss,  Inst::kIdDivsd,  Inst::kIdDivps }
    };

    const auto row = op == Token::plus ? 0 : op == Token::minus ? 1 : op == Token::times ? 2 : 3;
    const auto column = (int) kind - (int) ValueKind::Integer;

    // Such memory would have to be aligned.
    const auto operand = kind == ValueKind::Float4 ? Operand (toRegister (right, kind)) : right.operand;
    const auto instruction = instructions[row][column];

    if (instruction == Inst::kIdImul && operand.isImm())
        cc.emit (instruction, target, target, operand);
    else
        cc.emit (instruction, target, operand);
}

void CodeBuilder::divide (Token op, const Gp& target, const Value& divisor)
{
    const auto isDivision = op == Token::divide;
    const auto constant = divisor.isConstant() ? divisor.operand.as<Imm>().value() : 0;

    const auto emitDivision = [&] (const Gp& by)
    {
        needFixedRegisters();
        const auto high = cc.newGpd();
        cc.cdq (high, target);
        cc.idiv (high, target, by);

        if (! isDivision)
            cc.mov (target, high);
    };

    if (constant != 0 && constant != -1)
        return emitDivision (toRegister (divisor, ValueKind::Integer).as<Gp>());

    // The processor traps when it divides by 0, or the smallest number by -1.
    const auto by = toRegister (divisor, ValueKind::Integer).as<Gp>();
    const auto division = cc.newLabel(), minusOne = cc.newLabel(), end = cc.newLabel();

    cc.cmp (by, -1);
    cc.je (minusOne);
    cc.test (by, by);
    cc.jne (division);
    cc.mov (target, 0);
    cc.jmp (end);

    cc.bind (minusOne);

    if (isDivision)
        cc.neg (target);
    else
        cc.mov (target, 0);

    cc.jmp (end);

    cc.bind (division);
    emitDivision (by);
    cc.bind (end);
}

x86::CondCode CodeBuilder::compare (Token op, const Reg& left, const Value& right, ValueKind kind)
{
    const auto isInteger = kind == ValueKind::Integer;
    cc.emit (isInteger ? Inst::kIdCmp : kind == ValueKind::Float ? Inst::kIdUcomiss : Inst::kIdUcomisd, left, right.operand);

    switch (op)
    {
        case Token::equals:                 return x86::CondCode::kE;
        case Token::notEquals:              return x86::CondCode::kNE;
        case Token::lessThan:               return isInteger ? x86::CondCode::kL : x86::CondCode::kB;
        case Token::lessThanOrEqual:        return isInteger ? x86::CondCode::kLE : x86::CondCode::kBE;
        case Token::greaterThan:            return isInteger ? x86::CondCode::kG : x86::CondCode::kA;
        default:                            return isInteger ? x86::CondCode::kGE : x86::CondCode::kAE;
    }
}

void CodeBuilder::convert (const Reg& target, ValueKind targetKind, const Value& source, ValueKind sourceKind)
{
    if (targetKind == sourceKind)
        return move (target, source, targetKind);

    if (targetKind == ValueKind::Integer)
    {
        cc.emit (sourceKind == ValueKind::Float ? Inst::kIdCvttss2si : Inst::kIdCvttsd2si, target, source.operand);
        return;
    }

    // These keep the upper part of the register, and would wait for whoever wrote it last.
    cc.emit (Inst::kIdXorps, target, target);

    if (sourceKind == ValueKind::Integer)
        cc.emit (targetKind == ValueKind::Float ? Inst::kIdCvtsi2ss : Inst::kIdCvtsi2sd, target, toRegister (source, sourceKind));
    else
        cc.emit (targetKind == ValueKind::Float ? Inst::kIdCvtsd2ss : Inst::kIdCvtss2sd, target, source.operand);
}

void CodeBuilder::broadcast (const Reg& float4, const Value& number)
{
    move (float4, number, ValueKind::Float);
    cc.emit (Inst::kIdShufps, float4, float4, Imm (0));
}

//==============================================================================
void CodeBuilder::copy (Mem target, Mem source, size_t size)
{
    constexpr size_t maxUnrolled = 128;

    if (size > maxUnrolled)
    {
        const auto numInLoop = size / 16 * 16;
        const auto from = getAddress (source), to = getAddress (target);
        copyInLoop (to, &from, numInLoop);
        return copy (x86::ptr (to), x86::ptr (from), size - numInLoop);
    }

    const auto copyUnits = [&] (size_t unit, ValueKind kind)
    {
        for (; size >= unit; size -= unit)
        {
            store (target, { toRegister ({ source }, kind), true }, kind);
            source.addOffset ((int64_t) unit);
            target.addOffset ((int64_t) unit);
        }
    };

    copyUnits (16, ValueKind::Float4);
    copyUnits (8, ValueKind::Address);
    copyUnits (4, ValueKind::Integer);
}

void CodeBuilder::fillWithZeros (Mem target, size_t size)
{
    const auto zero = cc.newXmmPs();
    cc.xorps (zero, zero);

    if (constexpr size_t maxUnrolled = 128; size > maxUnrolled)
    {
        const auto numInLoop = size / 16 * 16;
        const auto to = getAddress (target);
        copyInLoop (to, nullptr, numInLoop);
        target = x86::ptr (to);
        size -= numInLoop;
    }

    for (; size >= 16; size -= 16, target.addOffset (16))
        cc.movups (target, zero);

    for (target.setSize (4); size >= 4; size -= 4, target.addOffset (4))
        cc.mov (target, 0);
}

/** Moves both pointers behind what is copied. Without a source it writes zeros. */
void CodeBuilder::copyInLoop (const Gp& target, const Gp* source, size_t numBytes)
{
    const auto end = cc.newGpq();
    const auto buffer = cc.newXmmPs();
    const auto start = cc.newLabel();

    cc.lea (end, x86::ptr (target, (int32_t) numBytes));
    cc.xorps (buffer, buffer);
    cc.bind (start);

    if (source != nullptr)
    {
        cc.movups (buffer, x86::ptr (*source));
        cc.add (*source, 16);
    }

    cc.movups (x86::ptr (target), buffer);
    cc.add (target, 16);
    cc.cmp (target, end);
    cc.jb (start);
}

} // namespace snex::jit
