#pragma once

#include <juce_events/juce_events.h>
#include "base/notices/WeakListenerList.h"
#include "base/threads/WeakReference.h"

namespace orva
{

class Processor;

/** Tells the interface, on the message thread, that a module was renamed or bypassed, or that the tree was reset. */
class ProcessorChangeHandler : private juce::AsyncUpdater
{
public:
    enum class EventType
    {
        ProcessorRenamed = 2,
        PresetCleared = 3,       ///< sent for the root chain
        ProcessorBypassed = 4,
        None = 6
    };

    class Listener
    {
    public:
        virtual ~Listener() = default;
        virtual void moduleTreeChanged (Processor*, EventType) = 0;

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    ProcessorChangeHandler() = default;
    ~ProcessorChangeHandler() override;

    /** Any thread but the audio thread. A later change replaces one that has not been delivered yet. */
    void sendProcessorChangeMessage (Processor*, EventType);

    void addListener (Listener* l)       { listeners.add (l); }
    void removeListener (Listener* l)    { listeners.remove (l); }

private:
    void handleAsyncUpdate() override;

    juce::CriticalSection changeLock;
    WeakReference<Processor> changedProcessor;
    EventType pendingEvent = EventType::None;
    WeakListenerList<Listener> listeners;

    JUCE_DECLARE_NON_COPYABLE (ProcessorChangeHandler)
};

} // namespace orva
