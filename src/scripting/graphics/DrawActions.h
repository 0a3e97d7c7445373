#pragma once

#include <vector>
#include <juce_graphics/juce_graphics.h>
#include "base/notices/WeakListenerList.h"

/** What a script draws, recorded. The script's routine runs once on a scripting thread; the components that show the result
    play the recording as often as they repaint. */
namespace orva::DrawActions
{

/** One step of a drawing. It never changes once it is recorded, except for the image that a player gives it. */
class ActionBase : public juce::ReferenceCountedObject
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<ActionBase>;

    virtual void draw (juce::Graphics&) = 0;

    /** Whether it changes pixels that are drawn already, and so needs an image as large as the component. */
    virtual bool wantsOwnImage() const          { return false; }

    /** Whether that image starts with what lies behind the component. */
    virtual bool wantsParentSnapshot() const    { return false; }

    /** Message thread. */
    juce::Image ownImage;
};

/** Collects the actions of one graphics object and hands them to the components that show them. */
class Handler : private juce::AsyncUpdater
{
public:
    class Listener
    {
    public:
        virtual ~Listener() = default;

        /** Message thread: there is a new drawing. */
        virtual void actionsFlushed() = 0;

    private:
        JUCE_DECLARE_WEAK_REFERENCEABLE (Listener)
    };

    Handler() = default;
    ~Handler() override                         { cancelPendingUpdate(); }

    /** The recording thread, one at a time. */
    void addAction (ActionBase::Ptr action)     { recordedList.push_back (std::move (action)); }
    void clearRecorded()                        { recordedList.clear(); }

    /** Publishes what was recorded since the last time, also when that is nothing. */
    void flush()
    {
        {
            const juce::SpinLock::ScopedLockType sl (lock);
            paintList.swap (recordedList);
        }

        recordedList.clear();   // the drawing before this one, deleted without the lock
        triggerAsyncUpdate();
    }

    /** Any thread: the published drawing. */
    std::vector<ActionBase::Ptr> getActions() const
    {
        std::vector<ActionBase::Ptr> actions;
        actions.reserve (64);   // mostly enough, and allocated without the lock

        const juce::SpinLock::ScopedLockType sl (lock);
        actions = paintList;
        return actions;
    }

    void addListener (Listener* l)              { listeners.add (l); }
    void removeListener (Listener* l)           { listeners.remove (l); }

private:
    void handleAsyncUpdate() override           { listeners.call ([] (Listener& l) { l.actionsFlushed(); }); }

    WeakListenerList<Listener> listeners;
    mutable juce::SpinLock lock;
    std::vector<ActionBase::Ptr> paintList, recordedList;

    JUCE_DECLARE_WEAK_REFERENCEABLE (Handler)
    JUCE_DECLARE_NON_COPYABLE (Handler)
};

} // namespace orva::DrawActions
