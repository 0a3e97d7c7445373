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

class WaitingMaps;

/** What one script changes in one module, by itself or through a connected control. Scripts get no module but through one of these, which shows it
    as const. So the next compilation can take back all that is saved with a module, and a line that was deleted does nothing any more. */
class ScriptedChanges
{
public:
    using Ptr = std::shared_ptr<ScriptedChanges>;

    /** Not on the audio thread. */
    ScriptedChanges (Processor&, std::shared_ptr<WaitingMaps>);

    /** Null once the module has left the tree for good. */
    const Processor* getModule() const noexcept     { return getLiveModule(); }

    /** Of samplers. It isn't saved with them. */
    static constexpr int CyclesGroups = -100;

    /** Any thread: sets an attribute, a Processor::SpecialParameter or the one above. */
    void set (int index, float value);

    /** The same for what isn't to be taken back. */
    static void setUnnoticed (Processor&, int index, float value);

    /** Calls function (Processor&), which may change whatever is saved with the module, or also with those below it. Does nothing once the
        module has gone. */
    template <typename Function>
    void change (Function&& function, bool withModulesBelow = false)
    {
        if (auto* target = getLiveModule())
        {
            rememberState (*target, withModulesBelow);
            const ScopedChange changeOfSettings (*this, *target);
            function (*target);
        }
    }

    /** For whoever asks a sampler for what is in its map. */
    void restoreWaitingMap() const;

    void loadSampleMap (const PoolHelpers::Reference&);

    /** Remembers the state for changes that begin on the audio thread, where no module can be asked for it. */
    void prepareForAudioThread();

    bool hasChanged() const noexcept                { return firstChange != 0; }

    /** Sets back what scripts have changed before they run anew. A value that somebody has turned since stays. Large samples wait. */
    static void takeBack (std::vector<Ptr>, WaitingMaps&);

private:
    struct Setting
    {
        int index;
        float before = 0.0f;
        std::atomic<float> byScript {};
        std::atomic<bool> isSet { false };
    };

    /** Data and attributes may decide about other attributes: those that have changed in the end are the script's, too. */
    class ScopedChange
    {
    public:
        ScopedChange (ScriptedChanges&, const Processor&);
        ~ScopedChange();

    private:
        ScriptedChanges& changes;
        const Processor& module;
        std::array<float, 128> values;
    };

    Processor* getLiveModule() const noexcept
    {
        auto* m = module.get();
        return m != nullptr && ! m->isPendingDelete() ? m : nullptr;
    }

    void rememberSettings (const Processor&);
    void rememberState (const Processor&, bool withModulesBelow);
    juce::ValueTree exportState (const Processor&, bool withModulesBelow) const;
    static void takeBack (Processor&, std::span<const Ptr>, WaitingMaps&);

    const WeakReference<Processor> module;
    const std::shared_ptr<WaitingMaps> waitingMaps;
    std::vector<Setting> settings;              // in the order in which they are set back: what an attribute says of others comes before these
    std::atomic<juce::uint32> firstChange { 0 }, firstDataChange { 0 };     // counted over all scripts: the first one has found the module as it was
    juce::SpinLock firstChangeLock;
    juce::ValueTree stateBefore;

    JUCE_DECLARE_NON_COPYABLE (ScriptedChanges)
};

//==============================================================================
/** The sample maps that samplers are to get back. They wait until a script asks for what is in them, or has run: mostly it loads the present one
    again, and nothing needs to be read from the disk. All scripts that are compiled together share them. */
class WaitingMaps
{
public:
    /** The state of the sampler that has the map. */
    void add (Processor& sampler, const juce::ValueTree& state);

    /** The state that the module has when it has got back its map. */
    juce::ValueTree complete (const Processor&, const juce::ValueTree& presentState) const;

    void restore (const Processor& sampler);

    /** True if the sampler was to get back a map: now it has this one instead, as when it is loaded for the first time. */
    bool replace (const Processor& sampler, const juce::String& reference);

    void restoreAll();

private:
    struct Waiting
    {
        WeakReference<Processor> sampler;
        juce::ValueTree state;
    };

    Waiting take (const Processor* samplerOrAny);

    const juce::CriticalSection lock;
    std::vector<Waiting> maps;
};

} // namespace orva::ApiHelpers
