#include "modules/modulators/VelocityModulator.h"
#include "core/factory/ValueText.h"

namespace orva
{

VelocityModulator::VelocityModulator (MainController* controller, const juce::String& id, int voices, Mode m)
    : Modulation (m), VoiceStartModulator (controller, id, voices, m), LookupTableProcessor (controller)
{
    parameterNames.addArray ({ "Inverted", "UseTable", "DecibelMode" });
    table.xConverter = valueToMidiText;
    table.fillLookUpTable();
}

float VelocityModulator::getAttribute (int index) const
{
    switch (index)
    {
        case Inverted:    return inverted ? 1.0f : 0.0f;
        case UseTable:    return useTable ? 1.0f : 0.0f;
        case DecibelMode: return decibelMode ? 1.0f : 0.0f;
        default:          return 0.0f;
    }
}

void VelocityModulator::setInternalAttribute (int index, float value)
{
    switch (index)
    {
        case Inverted:    inverted = value == 1.0f; break;
        case UseTable:    useTable = value == 1.0f; break;
        case DecibelMode: decibelMode = value >= 0.5f; break;
        default:          break;
    }
}

juce::ValueTree VelocityModulator::exportAsValueTree() const
{
    auto tree = VoiceStartModulator::exportAsValueTree();
    saveAttributes (tree, savedAttributes);

    if (useTable)
        tree.setProperty ("VelocityTableData", table.exportData(), nullptr);

    return tree;
}

void VelocityModulator::restoreFromValueTree (const juce::ValueTree& tree)
{
    VoiceStartModulator::restoreFromValueTree (tree);
    loadAttributes (tree, savedAttributes);

    if (useTable)
        table.restoreData (tree["VelocityTableData"]);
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
