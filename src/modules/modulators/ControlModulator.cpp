#include "modules/modulators/ControlModulator.h"
#include "core/controller/MainController.h"
#include "core/factory/ValueText.h"
#include "core/macros/MacroManager.h"

namespace orva
{

ControlModulator::ControlModulator (MainController* controller, const juce::String& id, Mode m)
    : Modulation (m), SmoothedInputModulator (controller, id, m, savedAttributes, "ControllerTableData")
{
    parameterNames.addArray ({ "Inverted", "UseTable", "ControllerNumber", "SmoothTime", "DefaultValue" });
    table.xConverter = valueToMidiText;
    table.fillLookUpTable();
}

float ControlModulator::getAttribute (int index) const
{
    switch (index)
    {
        case Inverted:         return inverted ? 1.0f : 0.0f;
        case UseTable:         return useTable ? 1.0f : 0.0f;
        case ControllerNumber: return static_cast<float> (controllerNumber.get());
        case SmoothTime:       return smoothTime;
        case DefaultValue:     return defaultValue;
        default:               return -1.0f;
    }
}

void ControlModulator::setInternalAttribute (int index, float value)
{
    switch (index)
    {
        case Inverted:         inverted = value != 0.0f; break;
        case UseTable:         useTable = value != 0.0f; break;
        case ControllerNumber: controllerNumber = static_cast<int> (value); break;
        case SmoothTime:       smoothTime = value; break;

        case DefaultValue:
            defaultValue = value;
            setInputValue (std::trunc (value) / 127.0f);
            break;

        default: break;
    }
}

//==============================================================================
void ControlModulator::handleOrvaEvent (const OrvaEvent& event)
{
    const auto& mpeData = getMainController()->getMacroManager().getMidiControlAutomationHandler().getMPEData();

    // The other channels belong to single notes then.
    if (mpeData.isMpeEnabled() && event.getChannel() != 1)
        return;

    if (controllerNumber == Aftertouch && event.isAftertouch())
        setInputValue (static_cast<float> (event.getAftertouchValue()) / 127.0f);
    else if (controllerNumber == PitchWheel && event.isPitchBend())
        setInputValue (static_cast<float> (event.getPitchBendValue()) / 16383.0f);
    else if (event.isControllerOfType (controllerNumber))
        setInputValue (static_cast<float> (event.getControllerValue()) / 127.0f);
}

void ControlModulator::setInputValue (float newValue) noexcept
{
    inputValue = juce::jlimit (0.0f, 1.0f, newValue);
    const auto value = useTable ? table.getInterpolatedValue (inputValue * table.getTableSize()) : inputValue.get();
    targetValue = inverted ? 1.0f - value : value;
}

void ControlModulator::calculateBlock (int startValue, int numValues)
{
    SmoothedInputModulator::calculateBlock (startValue, numValues);

    if (useTable && inputValue != shownInputValue)
    {
        shownInputValue = inputValue;
        sendTableIndexChangeMessage (false, &table, inputValue);
    }
}

} // namespace orva
