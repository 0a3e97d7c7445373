#pragma once

#include "base/data/VariantBuffer.h"
#include "scripting/engine/lang/CodeLocation.h"

namespace orva::script
{

/** The operators for float buffers: they work in place on the left one, or for >> on the right one. */
namespace BufferArithmetic
{
    using Buffer = juce::VariantBuffer;

    void add (Buffer&, const juce::var& operand, const CodeLocation&);
    void subtract (Buffer&, const juce::var& operand, const CodeLocation&);
    void multiply (Buffer&, const juce::var& operand, const CodeLocation&);

    /** buffer << operand: fills it with a number, or copies another buffer into it. */
    void writeInto (Buffer&, const juce::var& operand);

    /** operand >> buffer. */
    void fill (Buffer&, double value);
    void copy (Buffer& source, Buffer& destination);
}

} // namespace orva::script
