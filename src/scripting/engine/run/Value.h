#pragma once

#include <new>
#include "base/variables/ReleaseVar.h"

namespace orva::script
{

/** Room for a value that an expression makes. Numbers and nothing cost no more than their bits.

    Whoever fills it does not look at what was there: that is nothing, or a number which was used already. */
class Value
{
public:
    Value() noexcept                            { bits.type = varTypes.none; }
    ~Value()                                    { releaseBits (bits); }

    /** The room in memory that belongs to somebody else. */
    static Value& at (VarBits& place) noexcept      { return reinterpret_cast<Value&> (place); }

    juce::var& get() noexcept                   { return reinterpret_cast<juce::var&> (bits); }
    const juce::var& get() const noexcept       { return reinterpret_cast<const juce::var&> (bits); }

    /** For functions that leave it void, or assign to it. */
    juce::var& clear() noexcept
    {
        bits.type = varTypes.none;
        return get();
    }

    const juce::var& set (juce::int64 value) noexcept
    {
        bits.type = varTypes.int64;
        bits.int64 = value;
        return get();
    }

    const juce::var& set (double value) noexcept
    {
        bits.type = varTypes.real;
        bits.real = value;
        return get();
    }

    const juce::var& set (bool value) noexcept
    {
        bits.type = varTypes.boolean;
        bits.payload = value;
        return get();
    }

    const juce::var& set (const VarBits& number) noexcept
    {
        bits = number;
        return get();
    }

    const juce::var& setUndefined() noexcept
    {
        bits.type = varTypes.undefined;
        return get();
    }

    /** Stores what the function returns without moving it. */
    template <typename Function>
    const juce::var& make (Function&& function)
    {
        return *new (&bits) juce::var (function());
    }

    const juce::var& copy (const juce::var& value)
    {
        bits = copyBits (value);
        return get();
    }

    /** Leaves the other one void. */
    void takeFrom (Value& other) noexcept
    {
        bits = std::exchange (other.bits, { varTypes.none, 0 });
    }

    /** Scripts calculate with 64-bit integers; native code returns those with 32 bits. */
    void widen() noexcept
    {
        if (bits.type == varTypes.int32)
            set (static_cast<juce::int64> (bits.int32));
    }

private:
    VarBits bits;

    JUCE_DECLARE_NON_COPYABLE (Value)
};

} // namespace orva::script
