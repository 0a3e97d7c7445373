#include "scripting/objects/ScriptingMidiProcessor.h"
#include "core/midi/MidiProcessor.h"
#include "scripting/objects/ScriptedMidiPlayer.h"

namespace orva::ScriptingObjects
{

ScriptingMidiProcessor::ScriptingMidiProcessor (ProcessorWithScriptingContent* p, MidiProcessor* m)
    : ModuleHandle (p, m, "Invalid MidiProcessor")
{
    addFunction ("setAttribute", api<&ScriptingMidiProcessor::setAttribute>, Runs::inOrder);
    addFunction ("getAttribute", api<&ScriptingMidiProcessor::getAttribute>);
    addFunction ("setBypassed", api<&ScriptingMidiProcessor::setBypassed>, Runs::inOrder);
    addFunction ("isBypassed", api<&ScriptingMidiProcessor::isBypassed>);
    addFunction ("exportState", api<&ScriptingMidiProcessor::exportState>);
    addFunction ("restoreState", api<&ScriptingMidiProcessor::restoreState>, Runs::offAudioThread);
    addFunction ("getId", api<&ScriptingMidiProcessor::getId>);
    addFunction ("restoreScriptControls", api<&ScriptingMidiProcessor::restoreScriptControls>, Runs::offAudioThread);
    addFunction ("exportScriptControls", api<&ScriptingMidiProcessor::exportScriptControls>);
    addFunction ("getNumAttributes", api<&ScriptingMidiProcessor::getNumAttributes>);
    addFunction ("getAttributeId", api<&ScriptingMidiProcessor::getAttributeId>);
    addFunction ("asMidiPlayer", api<&ScriptingMidiProcessor::asMidiPlayer>);
}

juce::var ScriptingMidiProcessor::asMidiPlayer() const
{
    if (auto* player = dynamic_cast<MidiPlayer*> (getModule()))
        return new ScriptedMidiPlayer (getScriptProcessor(), player);

    reportObjectError ([] { return "The module is not a MIDI player"; });
    return {};
}

} // namespace orva::ScriptingObjects
