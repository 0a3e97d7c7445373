#pragma once

#include "scripting/engine/ScriptEnvironment.h"

namespace orva
{

class MainController;

/** Tells the script engines of an instance which thread they run on, and where embedded scripts are. */
class InstanceScriptEnvironment : public ScriptEnvironment
{
public:
    explicit InstanceScriptEnvironment (MainController& c) : controller (c) {}

    script::Lane getCurrentLane() const override;
    std::optional<juce::String> getEmbeddedScript (const juce::String& name) const override;
    void report (const juce::String& text) const override;
    void warn (const juce::String& text) const override;

private:
    MainController& controller;
};

} // namespace orva
