#include "modules/modulators/VelocityModulator.h"
#include "core/factory/ValueText.h"

namespace orva
{

const Attribute VelocityModulator::attributes[]
{
    { UseTable,    "UseTable",    1.0f, attribute::onAtOne<&VelocityModulator::useTable> },
    { Inverted,    "Inverted",    1.0f, attribute::onAtOne<&VelocityModulator::inverted> },
    { DecibelMode, "DecibelMode", 1.0f, attribute::onFromHalf<&VelocityModulator::decibelMode> }
};

VelocityModulator::VelocityModulator (MainController* controller, const juce::String& id, int voices, Mode m)
    : Modulation (m), VoiceStartModulator (controller, id, voices, m), LookupTableProcessor (controller, { "VelocityTableData" })
{
    addAttributes (attributes, 0.0f);
    table.xConverter = valueToMidiText;
    table.fillLookUpTable();
}

float VelocityModulator::calculateVoiceStartValue (const OrvaEvent& event)
{
    const auto velocity = event.getFloatVelocity();
    auto value = inverted ? 1.0f - velocity : velocity;

    if (useTable)
    {
        value = table.get (static_cast<int> (value * 127.0f));
        sendTableIndexChangeMessage (false, &table, velocity);
    }

    return decibelMode ? juce::Decibels::decibelsToGain (value * 100.0f - 100.0f, -100.0f) : value;
}

} // namespace orva
