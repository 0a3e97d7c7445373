#pragma once

#include <array>
#include "scripting/content/components/ScriptTable.h"
#include "scripting/hardcoded/HardcodedScriptProcessor.h"
#include "scripting/hardcoded/MpeMode.h"

namespace orva
{

/** Plays a note when its key is let go, for synthesisers with release samples. The note may get softer with the time for which
    the key was held, along a curve. */
class ReleaseTriggerScriptProcessor : public HardcodedScriptProcessor
{
public:
    ReleaseTriggerScriptProcessor (MainController*, const juce::String& id);

    static juce::Identifier getClassType()          { return "ReleaseTrigger"; }
    juce::Identifier getType() const override       { return getClassType(); }
    juce::String getName() const override           { return "Release Trigger"; }
    juce::String getDescription() const override    { return "Allows release trigger functionality with a time variant decrease of the velocity. "; }

private:
    void onInit() override;
    void onNoteOn() override;
    void onNoteOff() override;
    void onControl (ScriptComponent&, double newValue) override;

    /** The factor of a note's velocity, by the time since its key went down. */
    double getAttenuation (size_t note);

    ScriptComponent::Ptr attenuateButton, timeKnob;
    juce::ReferenceCountedObjectPtr<ScriptingApi::ScriptTable> timeTable;
    const MpeMode mpeMode { *getController() };

    std::array<OrvaEvent, 128> lastNoteOns {};
    std::array<double, 128> noteOnTimes {};         // seconds of the engine
    juce::var releaseNote;                          // a message holder
};

} // namespace orva
