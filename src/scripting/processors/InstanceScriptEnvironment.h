#pragma once

#include "base/threads/MultiProducerQueue.h"
#include "core/threads/ScriptTaskTarget.h"
#include "scripting/engine/ScriptEnvironment.h"

namespace orva
{

class MainController;

/** Tells the script engines of a module which thread they run on, and where embedded scripts are. What a script asks for on the audio
    thread, and that can't be done there, is done on the scripting thread. */
class InstanceScriptEnvironment : public ScriptEnvironment
{
public:
    /** The module outlives its engines' calls. */
    InstanceScriptEnvironment (MainController& c, ScriptTaskTarget& t) : controller (c), module (t) {}

    script::Lane getCurrentLane() const override;
    std::optional<juce::String> getEmbeddedScript (const juce::String& name) const override;
    void callLater (ApiClass&, ApiClass::Slot, const juce::var* arguments, const juce::String& place) const override;
    void report (const juce::String& text) const override;
    void warn (const juce::String& text) const override;

    /** With the script lock held: the script that has asked for them is gone. */
    void dropWaitingCalls() const;

private:
    struct Call
    {
        juce::ReferenceCountedObjectPtr<ApiClass> object;
        ApiClass::Slot slot;
        std::array<juce::var, ApiClass::maxArguments> arguments;
        juce::String place;
    };

    void runWaitingCalls() const;

    MainController& controller;
    ScriptTaskTarget& module;
    mutable MultiProducerQueue<Call> waitingCalls { 64 };
    mutable juce::StringArray complaints;       // that were told
};

} // namespace orva
