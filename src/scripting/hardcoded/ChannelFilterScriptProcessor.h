#pragma once

#include "scripting/hardcoded/HardcodedScriptProcessor.h"
#include "scripting/hardcoded/MpeMode.h"

namespace orva
{

/** Lets the notes and controllers of one channel pass; in MPE mode those of a range of channels, and of channel 1. */
class ChannelFilterScriptProcessor : public HardcodedScriptProcessor
{
public:
    using HardcodedScriptProcessor::HardcodedScriptProcessor;

    static juce::Identifier getClassType()          { return "ChannelFilter"; }
    juce::Identifier getType() const override       { return getClassType(); }
    juce::String getDescription() const override    { return "Filters messages that do not fit the given channel."; }

private:
    void onInit() override;
    void onNoteOn() override                        { filter(); }
    void onNoteOff() override                       { filter(); }
    void onController() override                    { filter(); }
    void onControl (ScriptComponent&, double newValue) override;

    void updateMpeChannels();
    bool passes() const;
    void filter();

    static constexpr juce::uint32 channelBit (int c) noexcept   { return 1u << (c - 1); }

    ScriptComponent::Ptr channelKnob, firstMpeKnob, lastMpeKnob;
    const MpeMode mpeMode { *getController() };
    Relaxed<int> channel { 1 };
    Relaxed<juce::uint32> mpeChannels { 0 };        // channel 1 is the lowest bit
};

} // namespace orva
