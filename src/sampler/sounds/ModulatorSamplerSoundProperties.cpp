#include "core/factory/ValueText.h"
#include "sampler/sounds/ModulatorSamplerSound.h"

namespace orva
{

juce::var ModulatorSamplerSound::getPropertyValue (const juce::Identifier& id) const
{
    using namespace SampleIds;

    if (id == ID)
        return getIndexInMap();

    juce::var value (0);

    if (const auto* stored = data.getPropertyPointer (id))
        value = *stored;
    else if (id == FileName)
        value = data.getChild (0)[id];      // of the first microphone
    else if (id == HiKey || id == HiVel)
        value = 127;
    else if (id == Normalized || id == LoopEnabled || id == SampleState)
        value = false;
    else if (const auto sound = holdStreamingSound(); sound != nullptr && (id == SampleEnd || id == LoopEnd))
        value = sound->getSampleEnd();

    static const std::array midiValues { Root, HiKey, LoKey, HiVel, LoVel, RRGroup, LowerVelocityXFade, UpperVelocityXFade };
    const auto isMidiValue = std::find (midiValues.begin(), midiValues.end(), id) != midiValues.end();
    return isMidiValue ? juce::var (juce::jlimit (0, 127, (int) value)) : value;
}

//==============================================================================
static juce::String getStateText (bool isMissing, bool isPurged)
{
    if (isMissing)
        return isPurged ? "Purged+Missing" : "Missing";

    return isPurged ? "Purged" : "Normal";
}

juce::String ModulatorSamplerSound::getPropertyValueAsText (const juce::Identifier& id) const
{
    using namespace SampleIds;
    const auto sound = holdStreamingSound();

    if (sound == nullptr)
        return {};

    const auto value = getPropertyValue (id);

    if (id == Root || id == HiKey || id == LoKey)   return getNoteName (value);
    if (id == FileName)                             return sound->getPathOrName();
    if (id == Volume)                               return juce::String (juce::Decibels::gainToDecibels (gain.get(), -100.0f), 1) + " dB";
    if (id == Pan)                                  return balanceToText (value);
    if (id == Normalized)                           return value ? "Enabled" : "Disabled";
    if (id == Pitch)                                return juce::String ((int) value) + " ct";
    if (id == LoopEnabled)                          return sound->isLoopEnabled() ? "Enabled" : "Disabled";
    if (id == SampleState)                          return getStateText (sources.front().isMissing, sound->isPurged());

    return value.toString();
}

//==============================================================================
/** A range whose end gives way when the other properties leave no room. */
static juce::Range<int> makeRange (juce::int64 lowest, juce::int64 highest)
{
    const auto toInt = [] (juce::int64 value) { return (int) juce::jlimit<juce::int64> (std::numeric_limits<int>::min(), std::numeric_limits<int>::max(), value); };
    return { toInt (lowest), toInt (juce::jmax (lowest, highest)) };
}

static juce::Range<int> getSamplePositionRange (const StreamingSamplerSound& s, const juce::Identifier& id)
{
    using namespace SampleIds;
    const juce::int64 start = s.getSampleStart(), end = s.getSampleEnd(), modulation = s.getStartModulation();
    const juce::int64 loopStart = s.getLoopStart(), loopEnd = s.getLoopEnd(), crossfade = s.getLoopCrossfade();
    const auto loops = s.isLoopEnabled();

    if (id == SampleStart)      return makeRange (0, loops ? juce::jmin (end - modulation, loopStart - crossfade) : end - modulation);
    if (id == SampleEnd)        return makeRange (loops ? juce::jmax (start + modulation, loopEnd) : start + modulation, s.getFileLength());
    if (id == SampleStartMod)   return makeRange (0, end - start);
    if (id == LoopStart)        return makeRange (start + crossfade, loopEnd - crossfade);
    if (id == LoopEnd)          return makeRange (loopStart + crossfade, end);
    if (id == LoopXFade)        return makeRange (0, juce::jmin (loopStart - start, loopEnd - loopStart));

    return {};
}

juce::Range<int> ModulatorSamplerSound::getPropertyRange (const juce::Identifier& id) const
{
    using namespace SampleIds;
    const auto sound = holdStreamingSound();

    if (sound == nullptr)
        return {};

    struct FixedRange
    {
        juce::Identifier id;
        int lowest, highest;
    };

    static const std::array<FixedRange, 8> fixedRanges
    {{
        { ID, 0, std::numeric_limits<int>::max() }, { Root, 0, 127 }, { Volume, -100, 18 }, { Pan, -100, 100 },
        { Pitch, -100, 100 }, { Normalized, 0, 1 }, { LoopEnabled, 0, 1 }, { SampleState, 0, 2 }
    }};

    for (const auto& range : fixedRanges)
        if (range.id == id)
            return { range.lowest, range.highest };

    const auto get = [this] (const juce::Identifier& other) { return (int) getPropertyValue (other); };
    const auto crossfades = get (LowerVelocityXFade) + get (UpperVelocityXFade);

    if (id == HiKey)                return makeRange (get (LoKey), 127);
    if (id == LoKey)                return makeRange (0, get (HiKey));
    if (id == LoVel)                return makeRange (0, get (HiVel) - crossfades);
    if (id == HiVel)                return makeRange (get (LoVel) + crossfades, 127);
    if (id == UpperVelocityXFade)   return makeRange (0, get (HiVel) - get (LoVel) - lowerVelocityXFade);
    if (id == LowerVelocityXFade)   return makeRange (0, get (HiVel) - get (LoVel) - upperVelocityXFade);
    if (id == RRGroup)              return makeRange (1, maxRRGroup);

    return getSamplePositionRange (*sound, id);
}

} // namespace orva
