#pragma once

#include <bit>
#include "scripting/engine/run/Value.h"

namespace orva::script
{

/** A value on its way from one node to the next: a number travels in registers, anything else as a reference to where it is. */
class Result
{
public:
    Result (juce::int64 value) noexcept     : type (varTypes.int64), payload (static_cast<std::uint64_t> (value)) {}
    Result (double value) noexcept          : type (varTypes.real), payload (std::bit_cast<std::uint64_t> (value)) {}

    explicit Result (const juce::var& value) noexcept
        : type (bitsOf (value).type), payload (bitsOf (value).payload)
    {
        if (! isNumberType (type))
        {
            type = nullptr;
            payload = reinterpret_cast<std::uint64_t> (&value);
        }
    }

    bool isInteger() const noexcept         { return type == varTypes.int64; }
    bool isReal() const noexcept            { return type == varTypes.real; }
    bool isNumber() const noexcept          { return type != nullptr; }

    juce::int64 getInteger() const noexcept { return static_cast<juce::int64> (payload); }
    double getReal() const noexcept         { return std::bit_cast<double> (payload); }

    /** For a number of either kind. */
    double toReal() const noexcept          { return isReal() ? getReal() : static_cast<double> (getInteger()); }

    /** The bits of a number as a juce::var has them. */
    VarBits getBits() const noexcept        { return { type, payload }; }

    /** For what is no number. */
    const juce::var& getReference() const noexcept      { return *reinterpret_cast<const juce::var*> (payload); }

private:
    const void* type;
    std::uint64_t payload;
};

} // namespace orva::script
