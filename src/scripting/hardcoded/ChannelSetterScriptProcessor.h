#pragma once

#include "scripting/hardcoded/HardcodedScriptProcessor.h"

namespace orva
{

/** Moves all notes and controllers to one channel. */
class ChannelSetterScriptProcessor : public HardcodedScriptProcessor
{
public:
    using HardcodedScriptProcessor::HardcodedScriptProcessor;

    static juce::Identifier getClassType()          { return "ChannelSetter"; }
    juce::Identifier getType() const override       { return getClassType(); }
    juce::String getDescription() const override    { return "Changes the MIDI channel of every incoming message."; }

private:
    void onInit() override;
    void onNoteOn() override                        { setChannel(); }
    void onNoteOff() override                       { setChannel(); }
    void onController() override                    { setChannel(); }
    void onControl (ScriptComponent&, double newValue) override;

    void setChannel()                               { currentEvent->setChannel (channel); }

    Relaxed<int> channel { 1 };
};

} // namespace orva
