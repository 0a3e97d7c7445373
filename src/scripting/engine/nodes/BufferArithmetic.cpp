#include "scripting/engine/nodes/BufferArithmetic.h"
#include "scripting/engine/run/ObjectKind.h"

#include <cmath>

namespace orva::script::BufferArithmetic
{

using Vector = juce::FloatVectorOperations;

static float* samplesOf (Buffer& buffer)                { return buffer.buffer.getNumSamples() > 0 ? buffer.buffer.getWritePointer (0) : nullptr; }
static int lengthOf (const Buffer& buffer) noexcept     { return buffer.buffer.getNumSamples(); }

/** Denormal and infinite values, and those that are no number, become zero. */
static float clean (float value) noexcept               { return std::isnormal (value) ? value : 0.0f; }
static float toSample (const juce::var& value) noexcept { return clean (static_cast<float> (toDouble (value))); }

static void cleanAll (float* samples, int length) noexcept
{
    for (int i = 0; i < length; ++i)
        samples[i] = clean (samples[i]);
}

/** The samples of the other buffer, or null when the operand is no buffer. */
static const float* getOther (const Buffer& buffer, const juce::var& operand, const CodeLocation& location)
{
    auto* other = ObjectKind (operand).getBuffer();

    if (other == nullptr)
        return nullptr;

    if (lengthOf (*other) != lengthOf (buffer))
        location.throwError ("Buffer size mismatch: " + juce::String (lengthOf (*other)) + " vs. " + juce::String (lengthOf (buffer)));

    return samplesOf (*other);
}

//==============================================================================
void add (Buffer& buffer, const juce::var& operand, const CodeLocation& location)
{
    if (const auto* other = getOther (buffer, operand, location))
        Vector::add (samplesOf (buffer), other, lengthOf (buffer));
    else if (lengthOf (buffer) > 0)
        Vector::add (samplesOf (buffer), toSample (operand), lengthOf (buffer));
}

void subtract (Buffer& buffer, const juce::var& operand, const CodeLocation& location)
{
    if (const auto* other = getOther (buffer, operand, location))
        Vector::subtract (samplesOf (buffer), other, lengthOf (buffer));
    else if (lengthOf (buffer) > 0)
        Vector::add (samplesOf (buffer), -toSample (operand), lengthOf (buffer));
}

void multiply (Buffer& buffer, const juce::var& operand, const CodeLocation& location)
{
    if (const auto* other = getOther (buffer, operand, location))
        Vector::multiply (samplesOf (buffer), other, lengthOf (buffer));
    else if (const auto factor = toSample (operand); factor == 0.0f)
        buffer.buffer.clear();
    else if (factor != 1.0f && lengthOf (buffer) > 0)
        Vector::multiply (samplesOf (buffer), factor, lengthOf (buffer));
}

void fill (Buffer& buffer, double value)
{
    if (lengthOf (buffer) > 0)
        Vector::fill (samplesOf (buffer), static_cast<float> (value), lengthOf (buffer));
}

static void copySamples (Buffer& source, Buffer& destination, int length)
{
    if (length > 0)
    {
        std::memmove (samplesOf (destination), samplesOf (source), sizeof (float) * static_cast<size_t> (length));
        cleanAll (samplesOf (destination), length);
    }
}

void writeInto (Buffer& buffer, const juce::var& operand)
{
    if (auto* source = ObjectKind (operand).getBuffer())
    {
        if (lengthOf (*source) < lengthOf (buffer))
            throw juce::String ("second buffer too small: ") + juce::String (lengthOf (buffer));

        copySamples (*source, buffer, lengthOf (buffer));
    }
    else if (isPlain (operand) && ! operand.isVoid())
    {
        fill (buffer, toSample (operand));
    }
}

void copy (Buffer& source, Buffer& destination)
{
    if (lengthOf (destination) < lengthOf (source))
        throw juce::String ("destination buffer too small: ") + juce::String (lengthOf (source));

    copySamples (source, destination, lengthOf (source));
}

} // namespace orva::script::BufferArithmetic
