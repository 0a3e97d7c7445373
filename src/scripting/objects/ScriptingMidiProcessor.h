#pragma once

#include "scripting/engine/api/AssignableObject.h"
#include "scripting/objects/ModuleHandle.h"

namespace orva
{

class MidiProcessor;

namespace ScriptingObjects
{

/** A script's handle on a MIDI processor, such as another script. Scripts may write `other["Knob"] = 2`. */
class ScriptingMidiProcessor : public ModuleHandle,
                               public AssignableObject
{
public:
    ScriptingMidiProcessor (ProcessorWithScriptingContent*, MidiProcessor*);

    juce::Identifier getObjectName() const override     { return "MidiProcessor"; }
    juce::String getDebugDataType() const override      { return getDebugName(); }

    /** A handle with more functions; nothing for any other module. */
    juce::var asMidiPlayer() const;

    int indexForKey (const juce::var& key) const override           { return findAttribute (key); }
    juce::var readAtIndex (int) const override                      { return 1.0; }
    void writeAtIndex (int index, const juce::var& newValue) override       { setAttribute (index, newValue); }

private:
    bool copiesStateToClipboard() const override        { return false; }
};

} // namespace ScriptingObjects
} // namespace orva
