#pragma once

#include <vector>
#include "base/threads/WeakReference.h"
#include "core/threads/SuspendHelpers.h"
#include "core/tree/Processor.h"
#include "scripting/ScriptingNames.h"
#include "scripting/objects/ScriptedChanges.h"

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

    /** For whoever changes something in this module on behalf of the script. Not on the audio thread. */
    ScriptedChanges::Ptr getChanges (Processor&);

    /** Whether the other script has to run anew with this one: one turns the other's controls, or both know a module that one of
        them has changed. */
    bool isTiedTo (const ModuleHandler&) const;

    /** Before scripts run anew: takes away what they have added, puts back what they have removed, and takes back what they have changed.
        Call `giveBack` of each when they have run. */
    static std::vector<ScriptedChanges::Ptr> takeBackChanges (const std::vector<ModuleHandler*>&);

    /** The modules have got another state, which is not the script's. */
    void forgetChanges();

private:
    struct RemovedModule
    {
        WeakReference<Processor> chain;
        juce::ValueTree state;
        int index;
    };

    void takeOut (Processor&);
    void putBack (const RemovedModule&);

    ProcessorWithScriptingContent& owner;
    std::vector<WeakReference<Processor>> addedModules;     // used with the script lock held, as the next one
    std::vector<RemovedModule> removedModules;              // of the instrument
    const juce::CriticalSection changesLock;
    std::vector<ScriptedChanges::Ptr> changes;      // of all modules that the script has known: after a mistake it may not come to them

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
