#pragma once

#include <juce_data_structures/juce_data_structures.h>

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
        JUCE_DECLARE_WEAK_REFERENCEABLE (Listener)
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
        const juce::WeakReference<ValueTreeUpdateWatcher> watcher;

        JUCE_DECLARE_NON_COPYABLE (ScopedDelayer)
    };

private:
    void valueTreePropertyChanged (juce::ValueTree&, const juce::Identifier&) override;
    void valueTreeChildAdded (juce::ValueTree&, juce::ValueTree&) override             { noteChange(); }
    void valueTreeChildRemoved (juce::ValueTree&, juce::ValueTree&, int) override      { noteChange(); }
    void valueTreeChildOrderChanged (juce::ValueTree&, int, int) override              { noteChange(); }

    void noteChange();

    juce::ValueTree tree;
    const juce::WeakReference<Listener> listener;
    bool isDelayed = false, isPending = false, isNotifying = false;

    JUCE_DECLARE_WEAK_REFERENCEABLE (ValueTreeUpdateWatcher)
    JUCE_DECLARE_NON_COPYABLE (ValueTreeUpdateWatcher)
};

} // namespace orva
