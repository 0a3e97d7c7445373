#pragma once

#include <array>
#include <bitset>
#include "scripting/content/components/ScriptTable.h"
#include "scripting/hardcoded/HardcodedScriptProcessor.h"
#include "scripting/hardcoded/MpeMode.h"

namespace orva
{

/** Plays a note when its key is let go, or the last pedal that holds it, for synthesisers with release samples. The note may get softer with
    the time for which it has sounded, along a curve. */
class ReleaseTriggerScriptProcessor : public HardcodedScriptProcessor
{
public:
    using HardcodedScriptProcessor::HardcodedScriptProcessor;

    static juce::Identifier getClassType()          { return "ReleaseTrigger"; }
    juce::Identifier getType() const override       { return getClassType(); }
    juce::String getDescription() const override    { return "Allows release trigger functionality with a time variant decrease of the velocity. "; }

private:
    void onInit() override;
    void onNoteOn() override;
    void onNoteOff() override;
    void onController() override;
    void onAllNotesOff() override;
    void onControl (ScriptComponent&, double newValue) override;

    struct Note
    {
        OrvaEvent noteOn;
        double startTime = 0.0;                     // seconds of the engine
        int velocityOfRelease = 0;
        bool isKeyDown = false, isCaught = false;   // the sostenuto pedal catches the keys that are down when it is pressed
        bool isWaiting = false;                     // only a pedal holds it
    };

    bool isPedalFor (const Note&, int channel) const;
    bool isHeldByPedal (const Note&) const;
    void playRelease (Note&);

    /** The factor of a note's velocity, by the time since its key went down. */
    double getAttenuation (const Note&);

    ScriptComponent::Ptr attenuateButton, timeKnob;
    juce::ReferenceCountedObjectPtr<ScriptingApi::ScriptTable> timeTable;
    const MpeMode mpeMode { *getController() };

    std::array<Note, 128> notes {};                 // the last one of each key
    std::bitset<17> sustainPedals;                  // by channel
};

} // namespace orva
