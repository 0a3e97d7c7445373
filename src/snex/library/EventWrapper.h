#pragma once

#include "snex/types/ComplexType.h"

namespace snex
{

/** MIDI events as programs see them: four words, of which the first has the channel, the number and the velocity. */
struct EventWrapper
{
    static jit::ComplexType::Ptr createComplexType (const juce::Identifier& name);

    juce::uint8 type, channel, number, velocity;
    juce::int32 otherWords[3];
};

} // namespace snex
