/*
 * Gathers the load settings of one sample from integer properties, passes them to a sound and
 * folds them into a single number by which equal settings can be found.
 */
#include "sampler/sounds/StreamingSettings.h"
#include "sampler/sounds/SampleProperties.h"

namespace orva
{

void StreamingSettings::setProperty (const juce::Identifier& id, int value)
{
    // A start of -5 becomes 0. The other numbers are stored as they come, and an id that isn't
    // listed changes nothing.
    if (id == SampleIds::SampleStart)               sampleStart = juce::jmax (0, value);
    else if (id == SampleIds::SampleEnd)            sampleEnd = value;
    else if (id == SampleIds::SampleStartMod)       startModulation = value;
    else if (id == SampleIds::LoopStart)            loopStart = value;
    else if (id == SampleIds::LoopEnd)              loopEnd = value;
    else if (id == SampleIds::LoopXFade)            loopCrossfade = value;
    else if (id == SampleIds::LoopEnabled)          loopEnabled = value == 1;
}

void StreamingSettings::applyTo (StreamingSamplerSound& sound) const
{
    sound.setPurged (purged);
    sound.setSampleRange (sampleStart, sampleEnd, startModulation);
    sound.setLoop (loopEnabled, loopStart, loopEnd, loopCrossfade);
    sound.setReversed (reversed);
}

juce::int64 StreamingSettings::getHash() const noexcept
{
    juce::uint64 hash = 0;

    // Multiplying before each addition makes the order count, so equal numbers in different fields
    // don't simply cancel out. Unsigned arithmetic wraps when it overflows.
    for (const int value : { sampleStart, sampleEnd, startModulation, (int) loopEnabled, loopStart, loopEnd, loopCrossfade, (int) reversed, (int) purged })
        hash = hash * 1000003 + (juce::uint64) value;

    return (juce::int64) hash;
}

} // namespace orva
