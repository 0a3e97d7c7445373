#include "modules/modulators/RandomModulator.h"

namespace orva
{

RandomModulator::RandomModulator (MainController* controller, const juce::String& id, int voices, Mode m)
    : Modulation (m), VoiceStartModulator (controller, id, voices, m), LookupTableProcessor (controller)
{
    parameterNames.add ("UseTable");
    table.fillLookUpTable();
}

float RandomModulator::getAttribute (int index) const
{
    return index == UseTable ? (useTable ? 1.0f : 0.0f) : -1.0f;
}

void RandomModulator::setInternalAttribute (int index, float value)
{
    if (index == UseTable)
        useTable = value != 0.0f;
}

juce::ValueTree RandomModulator::exportAsValueTree() const
{
    auto tree = VoiceStartModulator::exportAsValueTree();
    saveAttributes (tree, savedAttributes);

    if (useTable)
        tree.setProperty ("RandomTableData", table.exportData(), nullptr);

    return tree;
}

void RandomModulator::restoreFromValueTree (const juce::ValueTree& tree)
{
    VoiceStartModulator::restoreFromValueTree (tree);
    loadAttributes (tree, savedAttributes);

    if (useTable)
        table.restoreData (tree["RandomTableData"]);
}

float RandomModulator::calculateVoiceStartValue (const OrvaEvent&)
{
    if (! useTable)
        return generator.nextFloat();

    const auto index = generator.nextInt (127);
    sendTableIndexChangeMessage (false, &table, static_cast<float> (index) / 127.0f);
    return table.get (index);
}

} // namespace orva
