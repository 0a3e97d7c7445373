#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <vector>
#include "base/threads/WeakReference.h"
#include "core/tree/Processor.h"

namespace orva::ApiHelpers
{

/** The changes of scripts in one module, also through connected controls. Scripts get no module but through this, which shows it as const. So the
    next compilation can take back all that is saved with a module, and a line that was deleted does nothing any more.

    Of each value it remembers how the first script has found it, and how the last one has left it. If it is still like that, it goes back before the
    scripts run anew. A number that somebody has turned since stays. Data that somebody has drawn, recorded or dropped in returns when the
    scripts have run. */
class ScriptedChanges
{
public:
    using Ptr = std::shared_ptr<ScriptedChanges>;

    /** Off in the plug-in, where no script is compiled again: then nothing is remembered. Set it before there is an instance. */
    static inline std::atomic<bool> areRemembered { true };

    /** The changes in this module, which all scripts share. Not on the audio thread. */
    static Ptr of (Processor&);

    explicit ScriptedChanges (Processor&);
    virtual ~ScriptedChanges() = default;

    /** Null once the module has left the tree for good. */
    const Processor* getModule() const noexcept     { return getLiveModule(); }

    /** Any thread: sets one of the ModuleNumbers. */
    void set (int index, float value);

    /** Calls function (Processor&), which may change whatever is saved with the module. Does nothing once the module has gone. */
    template <typename Function>
    void change (Function&& function)
    {
        if (auto* target = getLiveModule())
        {
            const ScopedChange change (*this, *target, true);
            function (*target);
        }
    }

    /** While this thread opens a state that holds the module, what the user has put into it stays: the callback of a menu would load one of the
        instrument's own phrases, curves or sounds over it. Any thread. */
    bool isOpeningState() const;

    /** Before a change that adds, removes or sets modules below this one. */
    void rememberModulesBelow();

    /** Looks at the data before scripts change it on the audio thread, where no module can be asked for its state. */
    void findData();

    /** All data of the module belongs to a control from now on, which keeps what somebody draws there. */
    void takeOverData();

    /** Whether somebody has changed the data since the scripts have run. All of it stays then, also what scripts have added to the drawing. */
    bool isDrawn();

    /** Before a script reads the whole state, with the modules below: what goes back only when the scripts have run does so now. */
    virtual void restoreWaitingData();

    bool hasChanged() const noexcept                { return changed; }

    /** Before scripts run anew. */
    virtual void takeBack();

    /** When they have run. After a mistake the next run still has to find the data as it was before all scripts. */
    virtual void giveBack (bool hasSucceeded);

protected:
    Processor* getLiveModule() const noexcept
    {
        auto* m = module.get();
        return m != nullptr && ! m->isPendingDelete() ? m : nullptr;
    }

    // For modules with more than the usual data
    virtual void dataWillChange (const Processor&) {}
    virtual juce::ValueTree exportData (const Processor& target) const                  { return target.exportState (false); }
    virtual void restoreData (Processor& target, const juce::ValueTree& state) const    { target.restoreState (state); }

    /** Gives the target all parts in which the second state differs from the first, but for numbers. Returns whether there are some. */
    static bool copyDifferences (const juce::ValueTree& state, const juce::ValueTree& changedState, juce::ValueTree& target);

    std::atomic<bool> changed { false };

private:
    struct Number
    {
        int index;
        std::atomic<float> found {}, left {};
        std::atomic<bool> isChanged { false };
    };

    /** Notes all that differs afterwards: one value may decide about others. */
    class ScopedChange
    {
    public:
        ScopedChange (ScriptedChanges&, Processor&, bool ofData);
        ~ScopedChange();

    private:
        ScriptedChanges& changes;
        Processor& target;
        std::array<float, 128> numbers;
        juce::ValueTree state;
    };

    void findData (const juce::ValueTree& present);

    const WeakReference<Processor> module;
    std::vector<Number> numbers;                // in the order in which they are set back: what an attribute says of others comes before these

    const juce::CriticalSection lock;           // for the next line: scripts also run on the message thread
    juce::ValueTree found, left;                // data
    juce::ValueTree leftByLastRun, drawn;       // until the scripts have run
    juce::ValueTree modulesBefore;
    std::atomic<bool> ownsAllData { false }, wasDrawn { false };

    JUCE_DECLARE_NON_COPYABLE (ScriptedChanges)
};

} // namespace orva::ApiHelpers
