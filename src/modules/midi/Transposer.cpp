#include "modules/midi/Transposer.h"

namespace orva
{

const Attribute Transposer::attributes[]
{
    { TransposeAmount, "TransposeAmount", 0.0f, attribute::number<&Transposer::transposeAmount> }
};

Transposer::Transposer (MainController* controller, const juce::String& id) : MidiProcessor (controller, id)
{
    addAttributes (attributes);
}

void Transposer::processEvent (OrvaEvent& event)
{
    if (event.isNoteOn())
        event.setTransposeAmount (event.getTransposeAmount() + transposeAmount);
}

} // namespace orva
