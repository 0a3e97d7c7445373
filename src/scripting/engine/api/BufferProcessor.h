#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** An object that processes audio when a script writes `object << buffer` or `object >> buffer`. */
class BufferProcessor
{
public:
    virtual ~BufferProcessor() = default;

    /** A buffer or an array of buffers, to be processed in place. */
    virtual void processBlock (const juce::var& bufferOrArray) = 0;
};

} // namespace orva
