#include "modules/modulators/GlobalModulators.h"

namespace orva
{

/** A pitch stays in tune while the vibrato that it follows is switched off. A volume follows that to 1, through its curve. */
static bool isFollowed (const GlobalModulatorContainer::SharedValues* source, const Modulation& reader) noexcept
{
    return source != nullptr && (source->isMoving() || reader.getMode() == Modulation::GainMode);
}

GlobalVoiceStartModulator::GlobalVoiceStartModulator (MainController* controller, const juce::String& id, int voices, Mode m)
    : Modulation (m), GlobalModulatorOfKind (controller, id, voices, m)
{
    addAttributes (attributesOf<GlobalVoiceStartModulator>);
}

float GlobalVoiceStartModulator::calculateVoiceStartValue (const OrvaEvent& event)
{
    const auto* source = getSource();
    return isFollowed (source, *this) ? shapeVoiceValue (source->getNoteValue (event.getNoteNumber())) : getNeutralRawValue();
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
    return isFollowed (source, *this) ? shapeVoiceValue (source->getValueAt (event.getTimeStamp())) : getNeutralRawValue();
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

    if (const auto* block = isFollowed (source, *this) ? source->getBlockValues (startValue, numValues) : nullptr)
    {
        std::copy_n (block, numValues, values);
        shapeBlock (values, numValues);
    }
    else
    {
        juce::FloatVectorOperations::fill (values, getNeutralRawValue(), numValues);
    }
}

} // namespace orva
