#pragma once

#include <cstdint>
#include <juce_core/juce_core.h>

namespace orva
{

/** The memory of a juce::var.

    A juce::var calls through a table of functions even to read an integer. Where scripts run for every note, numbers are
    read and written in place instead. Nothing but the functions of this folder and the script engine should need this. */
struct [[gnu::may_alias]] VarBits
{
    VarBits() = default;
    constexpr VarBits (const void* t, std::uint64_t p) noexcept : type (t), payload (p) {}
    VarBits (const VarBits& other) noexcept     { *this = other; }

    VarBits& operator= (const VarBits& other) noexcept
    {
        // Both halves are copied on their own: they were written one by one, and a processor that reads them as one stalls until
        // both stores have reached the cache. The empty instruction keeps the compiler from joining them.
        const auto* t = other.type;
        asm ("" : "+r" (t));
        type = t;
        payload = other.payload;
        return *this;
    }

    const void* type;

    union
    {
        std::uint64_t payload;
        int int32;
        juce::int64 int64;
        double real;
        bool boolean;
        juce::ReferenceCountedObject* object;
    };
};

static_assert (sizeof (VarBits) == sizeof (juce::var));

inline const VarBits& bitsOf (const juce::var& v) noexcept    { return reinterpret_cast<const VarBits&> (v); }
inline VarBits& bitsOf (juce::var& v) noexcept                { return reinterpret_cast<VarBits&> (v); }

/** The values of VarBits::type, as this program's juce::var writes them. */
struct VarTypes
{
    static const void* typeOf (const juce::var& v) noexcept     { return bitsOf (v).type; }

    const void* const none      = typeOf ({});
    const void* const undefined = typeOf (juce::var::undefined());
    const void* const int32     = typeOf (0);
    const void* const int64     = typeOf (juce::int64 (0));
    const void* const real      = typeOf (0.0);
    const void* const boolean   = typeOf (false);
    const void* const string    = typeOf (juce::String());
    const void* const object    = typeOf (static_cast<juce::ReferenceCountedObject*> (nullptr));
    const void* const array     = typeOf (juce::Array<juce::var>());
    const void* const method    = typeOf (juce::var::NativeFunction());
};

inline const VarTypes varTypes;

inline bool isInt64 (const juce::var& v) noexcept       { return bitsOf (v).type == varTypes.int64; }
inline bool isReal (const juce::var& v) noexcept        { return bitsOf (v).type == varTypes.real; }
inline bool isString (const juce::var& v) noexcept      { return bitsOf (v).type == varTypes.string; }
inline bool isArray (const juce::var& v) noexcept       { return bitsOf (v).type == varTypes.array; }

/** Holds an object that is no array. */
inline bool isObject (const juce::var& v) noexcept      { return bitsOf (v).type == varTypes.object; }

/** The 32-bit and the 64-bit kind count as one wherever an integer is asked for. */
inline bool isInteger (const juce::var& v) noexcept     { return isInt64 (v) || bitsOf (v).type == varTypes.int32; }

/** The kinds of number that scripts calculate with. */
inline bool isNumberType (const void* type) noexcept    { return type == varTypes.int64 || type == varTypes.real; }

/** True for values that are nothing but their bits: numbers, booleans, void and undefined. */
inline bool isPlainType (const void* type) noexcept
{
    return isNumberType (type) || type == varTypes.none || type == varTypes.int32 || type == varTypes.boolean || type == varTypes.undefined;
}

inline bool isPlain (const juce::var& v) noexcept       { return isPlainType (bitsOf (v).type); }

/** The conversions of juce::var, with a short cut for numbers. */
inline juce::int64 toInt64 (const juce::var& v) noexcept
{
    return isInt64 (v) ? bitsOf (v).int64 : static_cast<juce::int64> (v);
}

inline double toDouble (const juce::var& v) noexcept
{
    return isReal (v) ? bitsOf (v).real : isInt64 (v) ? static_cast<double> (bitsOf (v).int64) : static_cast<double> (v);
}

/** What misses a whole number only by the rounding of a calculation is that number: 0.58 * 100 is 58. */
inline int toInt (const juce::var& v) noexcept
{
    constexpr auto rounding = 1.0 + 1.0e-12;
    return isInt64 (v) ? static_cast<int> (bitsOf (v).int64) : isReal (v) ? static_cast<int> (bitsOf (v).real * rounding) : static_cast<int> (v);
}

} // namespace orva
