#pragma once

#include "core/pools/ExpansionHandler.h"
#include "scripting/engine/api/ConstScriptingObject.h"
#include "scripting/processors/WeakCallbackHolder.h"

namespace orva::ScriptingApi
{

/** "ExpansionHandler": lists, chooses and installs expansions, and calls functions of the script when something happens to them. */
class ScriptExpansionHandler : public ConstScriptingObject,
                               private ExpansionHandler::Listener
{
public:
    explicit ScriptExpansionHandler (ProcessorWithScriptingContent*);
    ~ScriptExpansionHandler() override;

    juce::Identifier getObjectName() const override     { return "ExpansionHandler"; }

    /** Gets the text of a message, and whether it is about a failure. */
    void setErrorFunction (const juce::var& function)       { setFunction (errorCallback, function); }
    void setErrorMessage (const juce::String& message)      { logMessage (message, false); }

    /** Gets the expansion that came or was chosen. */
    void setExpansionCallback (const juce::var& function)   { setFunction (expansionCallback, function); }

    juce::var getExpansionList() const;
    juce::var getExpansion (const juce::String& name) const;

    /** No name for none. */
    bool setCurrentExpansion (const juce::String& name);

    bool refreshExpansions();
    bool installExpansionFromPackage (const juce::var& file);
    void setAllowedExpansionTypes (const juce::var& types);

private:
    void setFunction (WeakCallbackHolder&, const juce::var& function);
    void call (const WeakCallbackHolder&, std::span<const juce::var> arguments) const;
    juce::var createReference (Expansion*) const;

    void expansionPackLoaded (Expansion*) override;
    void logMessage (const juce::String& message, bool isCritical) override;

    ExpansionHandler& handler;
    juce::CriticalSection lock;     // for the callbacks: expansions are installed on another thread
    WeakCallbackHolder errorCallback, expansionCallback;
};

} // namespace orva::ScriptingApi
