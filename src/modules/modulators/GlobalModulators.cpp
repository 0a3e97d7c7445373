#include "modules/modulators/GlobalModulators.h"

namespace orva
{

GlobalVoiceStartModulator::GlobalVoiceStartModulator (MainController* controller, const juce::String& id, int voices, Mode m)
    : Modulation (m), GlobalModulatorOfKind (controller, id, voices, m)
{
    addAttributes (attributesOf<GlobalVoiceStartModulator>);
}

float GlobalVoiceStartModulator::calculateVoiceStartValue (const OrvaEvent& event)
{
    const auto* source = getSource();
    return source != nullptr ? followForNote (source->getNoteValue (event.getNoteNumber()), *this) : getNeutralRawValue();
}

//==============================================================================
GlobalStaticTimeVariantModulator::GlobalStaticTimeVariantModulator (MainController* controller, const juce::String& id, int voices, Mode m)
    : Modulation (m), GlobalModulatorOfKind (controller, id, voices, m)
{
    addAttributes (attributesOf<GlobalStaticTimeVariantModulator>);
}

float GlobalStaticTimeVariantModulator::calculateVoiceStartValue (const OrvaEvent& event)
{
    const auto* source = getSource();
    return source != nullptr ? followForNote (source->getBlockValue (event.getTimeStamp() / TimeModulation::samplesPerValue), *this) : getNeutralRawValue();
}

//==============================================================================
GlobalTimeVariantModulator::GlobalTimeVariantModulator (MainController* controller, const juce::String& id, Mode m)
    : Modulation (m), GlobalModulatorOfKind (controller, id, m)
{
    addAttributes (attributesOf<GlobalTimeVariantModulator>);
}

void GlobalTimeVariantModulator::prepareToPlay (double newSampleRate, int samplesPerBlock)
{
    GlobalModulatorOfKind::prepareToPlay (newSampleRate, samplesPerBlock);
    lastSetting.reset();
}

/** Another source, curve or direction takes over within milliseconds. */
void GlobalTimeVariantModulator::calculateBlock (int startValue, int numValues)
{
    auto* values = getCalculatedValues() + startValue;
    followSource (values, startValue, numValues);

    const auto setting = getSetting(), previous = lastSetting.value_or (setting);
    lastSetting = setting;

    if (setting != previous)
        step = lastValue - values[0];

    constexpr auto inaudible = 0.0001f;

    for (int i = 0; i < numValues && step != 0.0f; ++i)
    {
        values[i] += step;
        step = std::abs (step) > inaudible ? 0.97f * step : 0.0f;
    }

    lastValue = values[numValues - 1];
}

void GlobalTimeVariantModulator::followSource (float* values, int startValue, int numValues) noexcept
{
    const auto* source = getSource();

    if (source == nullptr || ! source->hasBlockValues())
        return juce::FloatVectorOperations::fill (values, getNeutralRawValue(), numValues);

    showTablePosition (source->getBlockValue (startValue).value);

    for (int i = 0; i < numValues; ++i)
        values[i] = follow (source->getBlockValue (startValue + i), *this);
}

} // namespace orva
