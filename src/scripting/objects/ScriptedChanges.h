#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <span>
#include <vector>
#include "base/threads/WeakReference.h"
#include "core/pools/PoolReference.h"
#include "core/tree/Processor.h"

namespace orva::ApiHelpers
{

class WaitingStates;

/** What one script changes in one module, by itself or through a connected control. Scripts get no module but through one of these, which shows it
    as const. So the next compilation can take back all that is saved with a module, and a line that was deleted does nothing any more. */
class ScriptedChanges
{
public:
    using Ptr = std::shared_ptr<ScriptedChanges>;

    /** Off in the plug-in, where no script is compiled again: then nothing is remembered. Set it before there is an instance. */
    static inline std::atomic<bool> areRemembered { true };

    /** Not on the audio thread. */
    ScriptedChanges (Processor&, std::shared_ptr<WaitingStates>);

    /** Null once the module has left the tree for good. */
    const Processor* getModule() const noexcept     { return getLiveModule(); }

    /** Of samplers. It isn't saved with them. */
    static constexpr int CyclesGroups = -100;

    /** Any thread: sets an attribute, a Processor::SpecialParameter or the one above. */
    void set (int index, float value);

    /** The same for what isn't to be taken back. */
    static void setUnnoticed (Processor&, int index, float value);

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

    /** Before a change that adds, removes or sets modules below this one. */
    void rememberModulesBelow();

    /** For whoever asks a sampler for what is in its map. */
    void restoreWaitingMap() const;

    void loadSampleMap (const PoolHelpers::Reference&);

    /** Remembers the state for changes that begin on the audio thread, where no module can be asked for it. */
    void prepareForAudioThread();

    /** All data of the module belongs to a control from now on, which keeps what somebody draws there. */
    void takeOverData();

    bool hasChanged() const noexcept                { return firstChange != 0; }

    /** Sets back what scripts have changed before they run anew. What somebody has turned since stays; drawn, recorded and dropped in data, and
        large samples, return when the scripts have run. */
    static void takeBack (std::vector<Ptr>, WaitingStates&);

private:
    struct Setting
    {
        int index;
        float before = 0.0f;
        std::atomic<float> byScript {};
        std::atomic<bool> isSet { false };
    };

    /** What a module's state has of one name: a property or a tree. */
    struct Part
    {
        Part (const juce::ValueTree& state, const juce::Identifier&);
        void copyTo (juce::ValueTree& state) const;
        bool operator== (const Part&) const;

        juce::Identifier name;
        juce::var property;
        juce::ValueTree tree;
    };

    friend class WaitingStates;

    /** Data and attributes may decide about other attributes: all that have changed in the end are the script's. */
    class ScopedChange
    {
    public:
        ScopedChange (ScriptedChanges&, const Processor&, bool ofData);
        ~ScopedChange();

    private:
        ScriptedChanges& changes;
        const Processor& module;
        std::array<float, 128> settings;
        juce::ValueTree state;
    };

    Processor* getLiveModule() const noexcept
    {
        auto* m = module.get();
        return m != nullptr && ! m->isPendingDelete() ? m : nullptr;
    }

    void rememberSettings (const Processor&);
    juce::ValueTree exportState (const Processor&) const;
    static std::vector<Part> findDifferences (const juce::ValueTree& state, const juce::ValueTree& newState);
    static void takeBack (Processor&, std::span<const Ptr>, WaitingStates&);
    static void takeBackData (Processor&, std::span<const Ptr>, WaitingStates&);

    const WeakReference<Processor> module;
    const std::shared_ptr<WaitingStates> waitingStates;
    std::vector<Setting> settings;              // in the order in which they are set back: what an attribute says of others comes before these
    std::atomic<juce::uint32> firstChange { 0 }, firstDataChange { 0 };     // counted over all scripts: the first one has found the module as it was
    juce::SpinLock firstChangeLock;
    juce::ValueTree stateBefore, modulesBefore;
    std::vector<Part> partsByScript;            // those that the script has changed, as it has made them
    std::atomic<bool> ownsAllData { false };

    JUCE_DECLARE_NON_COPYABLE (ScriptedChanges)
};

//==============================================================================
/** What modules are to get back when the scripts that are compiled together have run: what somebody has drawn, recorded or dropped in where a script
    had made something else, and the sample maps. Mostly a script loads the present map again, and nothing needs to be read from the disk; if it
    asks for what is in the map, the sampler gets it back at once. */
class WaitingStates
{
public:
    /** The state of the sampler that has the map, or parts of another module's state. */
    void add (Processor&, const juce::ValueTree& state);

    /** The state that the module has when it has got back its map. */
    juce::ValueTree complete (const Processor&, const juce::ValueTree& presentState) const;

    void restoreMap (const Processor& sampler);

    /** True if the sampler was to get back a map: now it has this one instead, as when it is loaded for the first time. */
    bool replaceMap (const Processor& sampler, const juce::String& reference);

    void restoreAll();

private:
    struct Waiting
    {
        WeakReference<Processor> module;
        juce::ValueTree state;
    };

    static void restore (Processor&, const juce::ValueTree& state);
    Waiting take (const Processor* moduleOrAny);

    const juce::CriticalSection lock;
    std::vector<Waiting> states;
};

} // namespace orva::ApiHelpers
