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
    return source != nullptr ? shapeVoiceValue (source->getNoteValue (event.getNoteNumber())) : 1.0f;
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
    return source != nullptr ? shapeVoiceValue (source->getValueAt (event.getTimeStamp())) : 1.0f;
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

    if (const auto* block = source != nullptr ? source->getBlockValues (startValue, numValues) : nullptr)
    {
        std::copy_n (block, numValues, values);
        shapeBlock (values, numValues);
    }
    else
    {
        juce::FloatVectorOperations::fill (values, 1.0f, numValues);
    }
}

} // namespace orva
