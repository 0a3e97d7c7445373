#pragma once

#include "scripting/ScriptingNames.h"
#include "scripting/engine/api/ApiClass.h"
#include "scripting/engine/api/ScriptingObject.h"

namespace orva::ScriptingApi
{

/** "Console": printing, time measurement and assertions of a script under development. The plug-in ignores them: nothing is
    printed, and an assertion that fails doesn't stop the script. */
class Console : public ApiClass,
                public ScriptingObject
{
public:
    explicit Console (ProcessorWithScriptingContent*);

    juce::Identifier getObjectName() const override     { return "Console"; }

    void print (const juce::var&);

    /** Prints the time since `start`. */
    void stop();
    void start();

    /** Empties the instance's console, soon after. */
    void clear();

    void assertTrue (const juce::var& condition);
    void assertEqual (const juce::var& first, const juce::var& second);
    void assertIsDefined (const juce::var&);
    void assertIsObjectOrArray (const juce::var&);

    /** Passes for a number that audio code can take: finite and not denormal. */
    void assertLegalNumber (const juce::var&);

private:
    std::atomic<double> startTime { 0.0 };   // in milliseconds
};

} // namespace orva::ScriptingApi
