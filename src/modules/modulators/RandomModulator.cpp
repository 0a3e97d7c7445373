#include "modules/modulators/RandomModulator.h"

namespace orva
{

const Attribute RandomModulator::attributes[]
{
    { UseTable, "UseTable", 1.0f, attribute::onUnlessZero<&RandomModulator::useTable> }
};

RandomModulator::RandomModulator (MainController* controller, const juce::String& id, int voices, Mode m)
    : Modulation (m), VoiceStartModulator (controller, id, voices, m), LookupTableProcessor (controller, { "RandomTableData" })
{
    addAttributes (attributes);
    table.fillLookUpTable();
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
