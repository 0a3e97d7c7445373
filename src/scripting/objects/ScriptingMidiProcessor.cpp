#include "scripting/objects/ScriptingMidiProcessor.h"
#include "core/midi/MidiProcessor.h"
#include "scripting/objects/ScriptedMidiPlayer.h"

namespace orva::ScriptingObjects
{

ScriptingMidiProcessor::ScriptingMidiProcessor (ProcessorWithScriptingContent* p, MidiProcessor* m)
    : ModuleHandle (p, m, "Invalid MidiProcessor")
{
    addAttributeFunctions();
    addStateFunctions();
    addControlFunctions();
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
