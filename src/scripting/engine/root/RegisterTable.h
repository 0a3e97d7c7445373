#pragma once

#include <array>
#include "base/variables/VarSlot.h"

namespace orva::script
{

/** The `reg` variables of a namespace. Names take the slots in the order in which they are declared. */
class RegisterTable
{
public:
    static constexpr int numRegisters = 32;

    struct Register
    {
        juce::Identifier name;
        VarSlot value;
        juce::ReadWriteLock lock;       /**< what readLock and writeLock take */
    };

    /** The slot of that name, or -1. */
    int getRegisterIndex (const juce::Identifier&) const noexcept;

    /** Writes the register of that name, taking the next free slot for a new one. Returns its index; beyond 32 registers
        nothing is stored and the index is -1. */
    int setRegister (const juce::Identifier&, const juce::var&);

    int countUsedRegisters() const noexcept;

    Register& operator[] (int index) noexcept               { return registers[static_cast<size_t> (index)]; }
    const Register& operator[] (int index) const noexcept   { return registers[static_cast<size_t> (index)]; }

private:
    std::array<Register, numRegisters> registers;
};

} // namespace orva::script
