#include "modules/modulators/MacroModulator.h"
#include "core/controller/MainController.h"
#include "core/macros/MacroManager.h"

namespace orva
{

MacroModulator::MacroModulator (MainController* controller, const juce::String& id, Mode m)
    : Modulation (m), SmoothedInputModulator (controller, id, m, savedAttributes, "MacroTableData")
{
    parameterNames.addArray ({ "MacroIndex", "SmoothTime", "UseTable", "MacroValue" });
    table.fillLookUpTable();
    setup (this, MacroValue, id);
}

float MacroModulator::getAttribute (int index) const
{
    switch (index)
    {
        case MacroIndex: return static_cast<float> (getMacroIndex());
        case SmoothTime: return smoothTime;
        case UseTable:   return useTable ? 1.0f : 0.0f;
        case MacroValue: return 1.0f;
        default:         return -1.0f;
    }
}

void MacroModulator::setInternalAttribute (int index, float value)
{
    switch (index)
    {
        case MacroIndex: setMacroIndex (static_cast<int> (value)); break;
        case SmoothTime: smoothTime = value; break;
        case UseTable:   useTable = value != 0.0f; break;

        case MacroValue:
            if (useTable)
            {
                const auto position = juce::jlimit (0.0f, 1.0f, value);
                targetValue = table.get (static_cast<int> (position * 127.0f));
                sendTableIndexChangeMessage (false, &table, position);
            }
            else
            {
                targetValue = value;
            }

            break;

        default: break;
    }
}

void MacroModulator::setMacroIndex (int newIndex)
{
    connectToMacro (newIndex);
    auto* macros = getMainController()->getMacroManager().getMacroChain();

    // A connection that stands keeps its range and direction.
    if (macros == nullptr || macros->getMacroIndexFor (this, MacroValue) == newIndex)
        return;

    macros->removeProcessorFromMacros (this);

    if (auto* macro = macros->getMacroControlData (newIndex))
        macro->addParameter (this, MacroValue, "Macro Modulator", getRange());
}

} // namespace orva
