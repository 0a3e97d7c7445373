#pragma once

#include "core/midi/MidiProcessor.h"
#include "scripting/processors/MadeNotes.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva
{

/** A MIDI processor whose attributes are the controls of a script interface: those that run scripts, and those that are written
    in C++ against the same API. */
class ScriptBaseMidiProcessor : public MidiProcessor,
                                public ProcessorWithScriptingContent
{
public:
    enum Callback
    {
        onInit = 0,
        onNoteOn,
        onNoteOff,
        onController,
        onTimer,
        onControl,
        numCallbacks
    };

    ScriptBaseMidiProcessor (MainController*, const juce::String& id);
    ~ScriptBaseMidiProcessor() override;

    /** Audio thread: the event that is being processed; null outside a callback. */
    OrvaEvent* getCurrentEvent() const noexcept             { return currentEvent; }

    MadeNotes& getMadeNotes() noexcept                      { return madeNotes; }

    /** Notes that the script has played and not ended yet, by their keys. */
    MadeNotes& getPlayedNotes() noexcept                    { return playedNotes; }

    juce::ValueTree exportAsValueTree() const override;
    void restoreFromValueTree (const juce::ValueTree&) override;
    void restoreOwnState (const juce::ValueTree&) override;
    void startHasEnded() override;

    float getAttribute (int index) const override           { return getControlValue (index); }
    float getDefaultValue (int index) const override        { return getControlDefaultValue (index); }
    void setInternalAttribute (int index, float newValue) override    { setControlValue (index, newValue); }
    juce::Identifier getIdentifierForParameterIndex (int index) const override;
    int getControlCallbackIndex() const override            { return onControl; }

    using ProcessorWithScriptingContent::getController;

protected:
    OrvaEvent* currentEvent = nullptr;

private:
    MadeNotes madeNotes, playedNotes;
};

} // namespace orva
