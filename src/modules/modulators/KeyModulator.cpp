#include "modules/modulators/KeyModulator.h"
#include "core/factory/ValueText.h"

namespace orva
{

const Attribute KeyModulator::attributes[]
{
    Attribute { KeyMode, "KeyMode", 1.0f, attribute::number<&KeyModulator::keyMode> }.savedAs ("Mode"),
    Attribute { NumberMode, "NumberMode", 1.0f, attribute::custom<KeyModulator> ([] (auto&) { return -1.0f; }, [] (auto&, float) {}) }.notSaved()
};

KeyModulator::KeyModulator (MainController* controller, const juce::String& id, int voices, Mode m)
    : Modulation (m), VoiceStartModulator (controller, id, voices, m), LookupTableProcessor (controller)
{
    addAttributes (attributes);
    std::fill_n (keyTable.getWritePointer(), keyTable.getTableSize(), 1.0f);
    curveTable.xConverter = [] (float position) { return getNoteName (juce::roundToInt (position * 127.0f)); };
    curveTable.fillLookUpTable();
}

Table* KeyModulator::getTable (int index) const
{
    if (index == 2)
        index = keyMode;

    if (index == KeyTable)
        return &keyTable;

    return index == CurveTable ? &curveTable : nullptr;
}

juce::ValueTree KeyModulator::exportAsValueTree() const
{
    auto tree = VoiceStartModulator::exportAsValueTree();
    tree.setProperty ("MidiTableData", curveTable.exportData(), nullptr);
    tree.setProperty ("KeyTableData", keyTable.exportData(), nullptr);
    return tree;
}

void KeyModulator::restoreFromValueTree (const juce::ValueTree& tree)
{
    VoiceStartModulator::restoreFromValueTree (tree);
    curveTable.restoreData (tree["MidiTableData"]);
    keyTable.restoreData (tree["KeyTableData"]);
}

float KeyModulator::calculateVoiceStartValue (const OrvaEvent& event)
{
    const auto note = event.getNoteNumber() & 127;

    if (keyMode == KeyTable)
        return keyTable.get (note);

    return keyMode == CurveTable ? curveTable.get (note) : 1.0f;
}

void KeyModulator::handleOrvaEvent (const OrvaEvent& event)
{
    VoiceStartModulator::handleOrvaEvent (event);

    if (! event.isNoteOnOrOff())
        return;

    const auto note = static_cast<float> (event.getNoteNumber());

    if (keyMode != CurveTable)
    {
        displayInputValue = event.isNoteOn() ? note : -note;
        sendChangeMessage();
    }
    else if (event.isNoteOn())
    {
        sendTableIndexChangeMessage (false, &curveTable, note / 127.0f);
    }
}

} // namespace orva
