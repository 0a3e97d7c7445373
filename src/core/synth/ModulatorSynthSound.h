#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

namespace orva
{

/** A sound that a synthesiser can play: a note starts one voice for each sound that applies to it.
    Every sound of a `ModulatorSynth` is one of these. */
class ModulatorSynthSound : public juce::SynthesiserSound
{
public:
    bool appliesToNote (int) override               { return true; }
    bool appliesToChannel (int) override            { return true; }
    virtual bool appliesToVelocity (int)            { return true; }

    using Ptr = juce::ReferenceCountedObjectPtr<ModulatorSynthSound>;
};

} // namespace orva
