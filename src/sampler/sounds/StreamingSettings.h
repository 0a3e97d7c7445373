#pragma once

#include "sampler/streaming/StreamingSamplerSound.h"

namespace orva
{

/** How the audio of one sample is prepared for its voices. Samples that ask for the same share what is loaded. */
struct StreamingSettings
{
    int sampleStart = 0, sampleEnd = std::numeric_limits<int>::max(), startModulation = 0;
    bool loopEnabled = false;
    int loopStart = 0, loopEnd = std::numeric_limits<int>::max(), loopCrossfade = 0;
    bool reversed = false, purged = false;

    /** Takes one of SampleIds::audioSettings. */
    void setProperty (const juce::Identifier&, int value);

    void applyTo (StreamingSamplerSound&) const;

    juce::int64 getHash() const noexcept;
    bool operator== (const StreamingSettings&) const = default;
};

} // namespace orva
