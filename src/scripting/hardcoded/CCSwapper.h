#pragma once

#include "scripting/hardcoded/HardcodedScriptProcessor.h"

namespace orva
{

/** Gives each of two controllers the other's number. */
class CCSwapper : public HardcodedScriptProcessor
{
public:
    using HardcodedScriptProcessor::HardcodedScriptProcessor;

    static juce::Identifier getClassType()          { return "CCSwapper"; }
    juce::Identifier getType() const override       { return getClassType(); }
    juce::String getDescription() const override    { return "Swaps two control change numbers."; }

private:
    void onInit() override;
    void onController() override;

    ScriptComponent::Ptr first, second;
};

} // namespace orva
