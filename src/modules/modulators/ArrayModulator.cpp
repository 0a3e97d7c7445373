#include "modules/modulators/ArrayModulator.h"
#include "core/controller/MainController.h"
#include "core/macros/TurnOfState.h"
#include "core/presets/UserPresetHandler.h"

namespace orva
{

ArrayModulator::ArrayModulator (MainController* controller, const juce::String& id, int voices, Mode m)
    : Modulation (m), VoiceStartModulator (controller, id, voices, m), SliderPackProcessor ("SliderPackData"), values (&controller->getControlUndoManager(), &controller->getUIUpdater())
{
    values.setRange (0.0, 1.0, 0.001);
    values.setNumSliders (128);
}

void ArrayModulator::setInternalAttribute (int index, float value)
{
    // As curves do, the values of a project that is opened stay, whatever its callbacks set.
    const auto isOpened = TurnOfState::isOpening && getMainController()->getUserPresetHandler().getInstrumentState().isOpeningStateOf (*this);

    if (! isOpened)
        values.setValue (index, value, juce::sendNotification);
}

float ArrayModulator::calculateVoiceStartValue (const OrvaEvent& event)
{
    values.setDisplayedIndex (event.getNoteNumber());
    return values.getValue (event.getNoteNumber());
}

} // namespace orva
