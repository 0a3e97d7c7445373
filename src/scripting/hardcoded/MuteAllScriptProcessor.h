#pragma once

#include "scripting/hardcoded/HardcodedScriptProcessor.h"

namespace orva
{

/** Keeps notes from starting; what else comes passes. */
class MuteAllScriptProcessor : public HardcodedScriptProcessor
{
public:
    using HardcodedScriptProcessor::HardcodedScriptProcessor;

    static juce::Identifier getClassType()          { return "MidiMuter"; }
    juce::Identifier getType() const override       { return getClassType(); }
    juce::String getDescription() const override    { return "Mutes the incoming note-on messages, but leaves everything else through."; }

private:
    void onInit() override;
    void onNoteOn() override;
    void onControl (ScriptComponent&, double newValue) override;

    ScriptComponent::Ptr ignoreButton;
    Relaxed<bool> ignoring { false };
};

} // namespace orva
