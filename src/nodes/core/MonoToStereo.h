#pragma once

#include "nodes/algorithm/OrvaDspBase.h"

namespace scriptnode::core
{

/** Copies the first channel to the second. */
class mono2stereo : public OrvaDspBase
{
public:
    static constexpr bool hasState = false;

    void createParameters (ParameterList&) override {}

    void process (ProcessData& block) noexcept
    {
        if (block.numChannels > 1)
            juce::FloatVectorOperations::copy (block.data[1], block.data[0], block.size);
    }
};

} // namespace scriptnode::core
