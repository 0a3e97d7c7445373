#pragma once

#include <juce_data_structures/juce_data_structures.h>
#include "base/threads/WeakReference.h"

namespace orva
{

/** Tells when controls are added to, taken out of, moved or renamed in the tree of an interface. On one thread at a time. */
class ValueTreeUpdateWatcher : private juce::ValueTree::Listener
{
public:
    class Listener
    {
    public:
        virtual ~Listener() = default;
        virtual void fullRebuild() = 0;

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    ValueTreeUpdateWatcher (const juce::ValueTree&, Listener*);
    ~ValueTreeUpdateWatcher() override;

    /** Holds the calls back while in scope; then one stands for all. */
    class ScopedDelayer
    {
    public:
        explicit ScopedDelayer (ValueTreeUpdateWatcher*);
        ~ScopedDelayer();

    private:
        const WeakReference<ValueTreeUpdateWatcher> watcher;

        JUCE_DECLARE_NON_COPYABLE (ScopedDelayer)
    };

private:
    void valueTreePropertyChanged (juce::ValueTree&, const juce::Identifier&) override;
    void valueTreeChildAdded (juce::ValueTree&, juce::ValueTree&) override             { noteChange(); }
    void valueTreeChildRemoved (juce::ValueTree&, juce::ValueTree&, int) override      { noteChange(); }
    void valueTreeChildOrderChanged (juce::ValueTree&, int, int) override              { noteChange(); }

    void noteChange();

    juce::ValueTree tree;
    const WeakReference<Listener> listener;
    bool isDelayed = false, isPending = false, isNotifying = false;

    ORVA_WEAK_REFERENCEABLE
    JUCE_DECLARE_NON_COPYABLE (ValueTreeUpdateWatcher)
};

} // namespace orva
