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

void GlobalTimeVariantModulator::calculateBlock (int startValue, int numValues)
{
    auto* values = getCalculatedValues() + startValue;
    const auto* source = getSource();

    if (source == nullptr || ! source->hasBlockValues())
        return juce::FloatVectorOperations::fill (values, getNeutralRawValue(), numValues);

    showTablePosition (source->getBlockValue (startValue).value);

    for (int i = 0; i < numValues; ++i)
        values[i] = follow (source->getBlockValue (startValue + i), *this);
}

} // namespace orva
