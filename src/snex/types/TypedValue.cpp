#include "snex/types/TypedValue.h"

#include <array>
#include <charconv>
#include <cmath>
#include <cstring>

namespace snex::jit
{

TypedValue::TypedValue (float value) noexcept : type (Types::Float)         { floatValue = value; }
TypedValue::TypedValue (double value) noexcept : type (Types::Double)       { doubleValue = value; }
TypedValue::TypedValue (int value) noexcept : type (Types::Integer)         { intValue = value; }
TypedValue::TypedValue (void* value) noexcept : type (Types::Pointer)       { pointer = value; }

TypedValue::TypedValue (float* samples, int number) noexcept : type (Types::Block), numSamples (number)
{
    pointer = samples;
}

TypedValue TypedValue::convertedTo (Types::TypeId target) const noexcept
{
    switch (target)
    {
        case Types::Float:      return TypedValue (toFloat());
        case Types::Double:     return TypedValue (toDouble());
        case Types::Integer:    return TypedValue (toInt());
        case Types::Pointer:    return TypedValue (toPointer());
        case Types::Void:
        case Types::Block:
        case Types::Dynamic:    break;
    }

    // The remaining targets give a block: a block stays as it is, and anything else becomes an
    // empty one. So an int 0 converted to Block has no samples.
    return type == Types::Block ? *this : TypedValue (nullptr, 0);
}

double TypedValue::toDouble() const noexcept
{
    switch (type)
    {
        case Types::Float:      return floatValue;
        case Types::Double:     return doubleValue;
        case Types::Integer:    return intValue;
        default:                return 0.0;
    }
}

int TypedValue::toInt() const noexcept
{
    if (type == Types::Integer)
        return intValue;

    const auto value = toDouble();
    // The limits lie one beyond the range because the cast cuts: -2147483648.5 still becomes
    // -2147483648. NaN fails both comparisons and gives the smallest int, too.
    return value > -2147483649.0 && value < 2147483648.0 ? (int) value : std::numeric_limits<int>::min();
}

juce::String TypedValue::toSource() const
{
    std::array<char, 64> buffer {};

    // A float needs its own overload: 0.1f gives "0.1", but as a double it would give all the
    // digits of its rounding error.
    if (type == Types::Float)
        std::to_chars (buffer.begin(), buffer.end() - 1, toFloat());
    else
        std::to_chars (buffer.begin(), buffer.end() - 1, toDouble());

    const juce::String text (buffer.data());
    // The ending tells the type: a float of 1 becomes "1.0f" and a double of 1 "1.0". An exponent
    // already marks a floating-point number, so it gets no ".0".
    return text + (type != Types::Integer && ! text.containsAnyOf (".e") ? ".0" : "") + (type == Types::Float ? "f" : "");
}

juce::String TypedValue::toString() const
{
    if (type == Types::Pointer)
        return juce::String ((juce::uint64) pointer);

    if (type != Types::Float && type != Types::Double)
        return juce::String (type == Types::Integer ? intValue : 0);

    const auto value = toDouble();
    // The bound keeps the cast to 64 bits within range, and infinity and NaN fail it. A float of 3
    // is printed as "3.f".
    const auto isWhole = std::abs (value) < 1.0e18 && std::fmod (value, 1.0) == 0.0;
    auto text = isWhole ? juce::String ((juce::int64) value) : juce::String (value);

    // Six digits may be those of a whole number.
    if (text.containsOnly ("-0123456789"))
        text << ".";

    return text + (type == Types::Float ? "f" : "");
}

void TypedValue::writeTo (void* address) const noexcept
{
    if (type == Types::Block)
        std::memcpy (address, (const void*) this, sizeof (*this));
    else
        std::memcpy (address, &pointer, Types::getSize (getType()));
}

TypedValue TypedValue::readFrom (const void* address, Types::TypeId type) noexcept
{
    TypedValue value;

    if (type == Types::Block)
    {
        std::memcpy ((void*) &value, address, sizeof (value));
        // The type in memory may be another, such as 0 in a cleared record, so it is set again.
        value.type = Types::Block;
    }
    else
    {
        value.type = type;
        std::memcpy (&value.pointer, address, Types::getSize (type));
    }

    return value;
}

} // namespace snex::jit
