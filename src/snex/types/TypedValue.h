#pragma once

#include "snex/types/TypeDescriptor.h"

namespace snex::jit
{

/** A value of a scalar type: a constant, or what a block stores of itself.

    As a block it is the record whose address compiled code gets: the type, the number of floats, and where they are. */
class TypedValue
{
public:
    TypedValue() noexcept = default;
    explicit TypedValue (float) noexcept;
    explicit TypedValue (double) noexcept;
    explicit TypedValue (int) noexcept;
    explicit TypedValue (void* pointer) noexcept;

    /** A block. */
    TypedValue (float* samples, int numSamples) noexcept;

    /** The same number in another type: rounded to a float, or cut to an int. What is no number becomes 0. */
    TypedValue convertedTo (Types::TypeId) const noexcept;

    Types::TypeId getType() const noexcept      { return (Types::TypeId) type; }
    bool isVoid() const noexcept                { return type == Types::Void; }

    float toFloat() const noexcept              { return (float) toDouble(); }
    double toDouble() const noexcept;

    /** Cut towards zero. What doesn't fit becomes the smallest int, as in compiled code. */
    int toInt() const noexcept;

    void* toPointer() const noexcept            { return type == Types::Pointer ? pointer : nullptr; }
    float* getSamples() const noexcept          { return type == Types::Block ? (float*) pointer : nullptr; }
    int getNumSamples() const noexcept          { return type == Types::Block ? numSamples : 0; }

    /** Where compiled code writes a number of this type. */
    void* getNumberAddress() noexcept           { return &pointer; }

    juce::String toString() const;

    /** The shortest text of exactly this number in a program. */
    juce::String toSource() const;

    /** Writes the bare value where a variable of its type lies. */
    void writeTo (void* address) const noexcept;

    /** Reads such a value. */
    static TypedValue readFrom (const void* address, Types::TypeId) noexcept;

private:
    int type = Types::Void;
    int numSamples = 0;

    union
    {
        void* pointer = nullptr;
        double doubleValue;
        float floatValue;
        int intValue;
    };
};

static_assert (sizeof (TypedValue) == 16, "Compiled code reads blocks from such records");

} // namespace snex::jit
