#pragma once

#include "base/notices/WeakListenerList.h"
#include "base/threads/WeakReference.h"
#include "core/tree/Processor.h"

namespace orva
{

/** The controls that an instrument maker has selected in the interface of a module, to work on them.

    Any thread may change it; listeners are told on the message thread. */
class ControlSelection : private juce::AsyncUpdater
{
public:
    using Control = juce::ReferenceCountedObjectPtr<juce::ReferenceCountedObject>;

    class Listener
    {
    public:
        /** It hears only of the controls of that module. */
        explicit Listener (Processor* p) : module (p) {}
        virtual ~Listener() = default;

        virtual void selectionChanged (ControlSelection&) = 0;

    private:
        friend class ControlSelection;
        const WeakReference<Processor> module;

        ORVA_WEAK_REFERENCEABLE
    };

    ~ControlSelection() override        { cancelPendingUpdate(); }

    /** Selects this control alone. */
    void select (juce::ReferenceCountedObject& control, Processor& itsModule);
    void clear();

    std::vector<Control> getControls() const;
    Processor* getModule() const;

    void addListener (Listener* l)      { listeners.add (l); }
    void removeListener (Listener* l)   { listeners.remove (l); }

private:
    void replace (std::vector<Control>, Processor*);
    void sendSelectionChange();
    void handleAsyncUpdate() override;

    juce::CriticalSection lock;
    std::vector<Control> controls;
    WeakReference<Processor> module;
    WeakListenerList<Listener> listeners;
};

} // namespace orva
