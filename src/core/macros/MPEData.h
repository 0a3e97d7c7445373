#pragma once

#include <vector>
#include "base/notices/WeakListenerList.h"
#include "base/threads/WeakReference.h"
#include "core/tree/Processor.h"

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
    explicit MPEData (MainController*);

    /** A change ends all notes, and puts the wheels to rest before the next events. The listeners are told in any case. */
    void setMpeMode (bool shouldBeEnabled);
    bool isMpeEnabled() const noexcept      { return mpeEnabled; }

    //==============================================================================
    void addConnection (MpeModule*, juce::NotificationType = juce::sendNotification);
    void removeConnection (MpeModule*);
    bool isConnected (const MpeModule*) const;

    /** In the order in which they were connected. */
    std::vector<MpeModule*> getConnectedModulators() const;
    juce::StringArray getListOfUnconnectedModulators (bool prettyNames) const;

    /** "GlideXYMPE" becomes "Glide XY". */
    static juce::String getPrettyName (const juce::String& id);

    /** Disconnects all modulators, which get back what the instrument's maker has set in them. The mode stays. */
    void reset();

    //==============================================================================
    juce::ValueTree exportAsValueTree() const override;

    /** Runs once the voices have stopped, on the sample-loading thread. */
    void restoreFromValueTree (const juce::ValueTree&) override;

    //==============================================================================
    enum EventType
    {
        MpeModeChanged = 0,
        MpeModulatorAdded,
        MpeModulatorRemoved,
        MpeDataReloaded
    };

    /** Told on the message thread, of a changed mode on the thread that changes it. */
    class Listener
    {
    public:
        virtual ~Listener() = default;

        virtual void mpeModeChanged (bool isEnabled) = 0;
        virtual void mpeModulatorAssigned (MpeModule*, bool wasAssigned) = 0;
        virtual void mpeDataReloaded() = 0;

        /** A modulator for per-note expression has appeared or gone. */
        virtual void mpeConnectionsChanged() {}

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    void addListener (Listener* l)       { listeners.add (l); }
    void removeListener (Listener* l)    { listeners.remove (l); }

    void sendAsyncNotificationMessage (MpeModule*, EventType);
    void sendConnectionsChanged();

private:
    void processorDeleted (Processor*) override;
    void rebuildRequested (bool) override {}
    void restoreNow (const juce::ValueTree&);
    void notifyListeners (MpeModule*, EventType);
    Processor* getRoot() const;

    /** False when it wasn't connected. */
    bool disconnect (Processor*);

    std::atomic<bool> mpeEnabled { false };
    juce::CriticalSection connectionLock;
    std::vector<WeakReference<Processor>> connections;
    WeakListenerList<Listener> listeners;

    JUCE_DECLARE_NON_COPYABLE (MPEData)
};

/** A modulator for per-note expression, as its settings see it. It bypasses itself as the callbacks say; its destructor
    calls `MPEData::removeConnection`. */
class MpeModule : public MPEData::Listener
{
public:
    /** The module itself. */
    virtual Processor* getMpeProcessor() noexcept = 0;
    virtual void resetToDefaultSettings() = 0;
};

} // namespace orva
