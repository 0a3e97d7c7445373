#pragma once

#include <vector>
#include "base/threads/WeakReference.h"
#include "core/threads/SuspendHelpers.h"
#include "core/tree/Processor.h"
#include "scripting/ScriptingNames.h"
#include "scripting/objects/ScriptedSettings.h"

namespace orva
{

class Chain;
class Modulator;

namespace ApiHelpers
{

/** Changes the module tree for one script: adds modules, removes them, and knows what the script has set in others. What fails is thrown as
    a juce::String, which stops the script. */
class ModuleHandler
{
public:
    explicit ModuleHandler (ProcessorWithScriptingContent&);

    /** The module with that id if the chain has one, else a new one, which joins the chain before the module at the index, or at the
        end. Not on the audio thread. */
    Processor* addModule (Chain&, const juce::String& type, const juce::String& id, int index = -1);

    /** A modulator that follows one of a global modulator container, all the time or as it is when a note starts. */
    Modulator* connectGlobalModulator (Chain&, Processor* source, const juce::String& id, bool isStatic);

    /** Not on the audio thread. */
    void removeModule (Processor*);

    /** For whoever sets something in this module on behalf of the script. Not on the audio thread. */
    ScriptedSettings::Ptr getSettings (Processor&);

    /** Whether the script may have set something there. */
    bool reaches (const Processor&) const;

    /** Takes away what the script has added, and sets back what it has set, before it runs anew. */
    void takeBackChanges();

    /** The modules have got the settings of another state, which are not the script's. */
    void forgetSettings();

private:
    ProcessorWithScriptingContent& owner;
    std::vector<WeakReference<Processor>> addedModules;       // used with the script lock held
    const juce::CriticalSection settingsLock;
    std::vector<ScriptedSettings::Ptr> settings;                    // one for each module

    JUCE_DECLARE_NON_COPYABLE (ModuleHandler)
};

/** Keeps the instrument silent for a change that a script makes, and waits for that where the thread may wait. The script is given
    the time back. */
class ScopedSilence
{
public:
    ScopedSilence (MainController&, JavascriptProcessor* script);

private:
    SuspendHelpers::ScopedTicket ticket;
};

} // namespace ApiHelpers
} // namespace orva
