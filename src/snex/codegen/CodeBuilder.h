#pragma once

#include <asmjit/x86.h>
#include "snex/text/Token.h"
#include "snex/types/TypedValue.h"

namespace snex::jit
{

/** How a value is kept and moved. */
enum class ValueKind
{
    None,
    Integer,
    Float,
    Double,
    Float4,
    Address         /**< of an object, or of the record of a block */
};

ValueKind getKind (const TypeDescriptor&);
ValueKind getKind (Types::TypeId);

/** A value while code is generated: in a register, in memory, or a constant. */
struct Value
{
    bool isRegister() const noexcept        { return operand.isReg(); }
    bool isMemory() const noexcept          { return operand.isMem(); }
    bool isConstant() const noexcept        { return operand.isImm(); }

    asmjit::Operand operand;

    /** The register belongs to no variable, so whoever has the value may change it. */
    bool isOwn = false;
};

/** Emits what all nodes need, in terms of typed values. */
class CodeBuilder
{
public:
    using Reg = asmjit::x86::Reg;
    using Gp = asmjit::x86::Gp;
    using Mem = asmjit::x86::Mem;

    explicit CodeBuilder (asmjit::x86::Compiler& c) : cc (c) {}

    Reg newRegister (ValueKind);

    /** Into a register, from a register, memory or a constant. */
    void move (const Reg& target, const Value& source, ValueKind);
    void store (const Mem& target, const Value& source, ValueKind);

    /** The value in a register, which may be that of a variable. */
    Reg toRegister (const Value&, ValueKind);

    /** The value in a register that nobody else uses. */
    Reg toOwnRegister (const Value&, ValueKind);

    Value makeConstant (const TypedValue&);

    /** The address of memory in a register. */
    Gp getAddress (const Mem&);

    /** `target = target op right`. Whole numbers never trap: what is divided by 0 becomes 0. */
    void calculate (Token op, const Reg& target, const Value& right, ValueKind);

    /** Compares, and tells the condition for a jump when the comparison is true. */
    asmjit::x86::CondCode compare (Token op, const Reg& left, const Value& right, ValueKind);

    void convert (const Reg& target, ValueKind targetKind, const Value& source, ValueKind sourceKind);
    void broadcast (const Reg& float4, const Value& number);

    void copy (Mem target, Mem source, size_t size);
    void fillWithZeros (Mem target, size_t size);

    /** Comes before the first instruction of a loop. */
    void alignLoop();

    /** Stands beside the next instruction in the listing. */
    void comment (const char* text)         { cc.setInlineComment (text); }

    /** Say so before you emit an instruction that wants certain registers. The register allocator may then move others out of the way
        into registers that belong to the caller, and forgets to save these. */
    void needFixedRegisters()               { usesFixedRegisters = true; }

    /** Call it when the function is complete. */
    void endFunction (asmjit::FuncNode&);

    static Reg asRegister (const asmjit::Operand& o)    { return o.as<Reg>(); }

    asmjit::x86::Compiler& cc;

private:
    bool usesFixedRegisters = false;

    void divide (Token op, const Gp& target, const Value& divisor);
    void copyInLoop (const Gp& target, const Gp* source, size_t numBytes);
};

} // namespace snex::jit
