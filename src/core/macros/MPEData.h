#pragma once

#include "core/controller/ControlledObject.h"
#include "core/threads/Dispatchable.h"
#include "core/tree/Processor.h"

#include <vector>

namespace orva
{

class MpeModule;

/** The instrument's settings for per-note expression: whether it is on, and the modulators that take part. They are
    active only while it is on. */
class MPEData : public ControlledObject,
                public RestorableObject,
                public Dispatchable,
                private Processor::DeleteListener
{
public:
    enum EventType { MpeModeChanged, MpeModulatorAdded, MpeModulatorRemoved, MpeDataReloaded };

    class Listener
    {
    public:
        virtual ~Listener() = default;
        virtual void mpeModeChanged (bool isEnabled) = 0;
        virtual void mpeModulatorAssigned (MpeModule* modulator, bool wasAssigned) = 0;
        virtual void mpeDataReloaded() = 0;
        virtual void mpeConnectionsChanged() {}

    private:
        JUCE_DECLARE_WEAK_REFERENCEABLE (Listener)
    };

    explicit MPEData (MainController*);
    ~MPEData() override;

    juce::ValueTree exportAsValueTree() const override;

    /** Runs once the voices have stopped, on the sample-loading thread. */
    void restoreFromValueTree (const juce::ValueTree&) override;

    /** Disconnects all modulators and gives every one its default settings. The mode stays. */
    void reset();

    void setMpeMode (bool shouldBeEnabled);
    bool isMpeEnabled() const noexcept      { return mpeEnabled; }

    void addConnection (MpeModule*, juce::NotificationType = juce::sendNotification);
    void removeConnection (MpeModule*);
    bool isConnected (const MpeModule*) const;
    int getNumConnections() const;
    MpeModule* getConnectedModulator (int index) const;

    juce::StringArray getListOfUnconnectedModulators (bool prettyNames) const;
    static juce::String getPrettyName (const juce::String& id);

    void addListener (Listener*);
    void removeListener (Listener*);

    /** Tells the listeners on the message thread. */
    void sendAsyncNotificationMessage (MpeModule*, EventType);

    /** Tells the listeners that a modulator has appeared or gone. */
    void sendConnectionsChanged();

private:
    void processorDeleted (Processor*) override;
    void rebuildRequested (bool) override {}
    void restoreNow (juce::ValueTree);
    void notifyListeners (MpeModule*, EventType);

    std::atomic<bool> mpeEnabled { false };

    juce::CriticalSection connectionLock;
    std::vector<juce::WeakReference<Processor>> connections;

    juce::CriticalSection listenerLock;
    std::vector<juce::WeakReference<Listener>> listeners;

    JUCE_DECLARE_WEAK_REFERENCEABLE (MPEData)
    JUCE_DECLARE_NON_COPYABLE (MPEData)
};

/** What the settings need of a modulator for per-note expression. It bypasses itself as the callbacks say, and calls
    `MPEData::removeConnection` and `removeListener` in its destructor. */
class MpeModule : public MPEData::Listener
{
public:
    /** The module itself; valid until its own destructor has run. */
    virtual Processor& getMpeProcessor() noexcept = 0;
    virtual void resetToDefaultSettings() = 0;
};

} // namespace orva
