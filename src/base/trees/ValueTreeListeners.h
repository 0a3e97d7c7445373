#pragma once

#include <juce_data_structures/juce_data_structures.h>
#include "base/threads/WeakReference.h"

/** Small members that watch one value tree and call a function when something in it changes.

    Nothing arrives after the destructor has started. Destroy a listener that isn't synchronous on the message thread, or
    with the message lock held. Setting the callback again moves the listener to the new tree.
*/
namespace orva::valuetree
{

enum class AsyncMode
{
    Inactive,
    Synchronously,   ///< inside the change, on the thread that makes it
    Asynchronously,  ///< later on the message thread, each kind of change once
    Coallescated     ///< later on the message thread, one call for everything
};

using PropertyIds = juce::Array<juce::Identifier>;

/** The lock of a tree that several threads use. */
class Guard : public juce::ReferenceCountedObject
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<Guard>;

    virtual void enter() = 0;
    virtual void exit() noexcept = 0;

    /** Without a guard it does nothing. */
    class ScopedEntry
    {
    public:
        explicit ScopedEntry (Ptr g) : guard (std::move (g))    { if (guard != nullptr) guard->enter(); }
        ~ScopedEntry()                                          { if (guard != nullptr) guard->exit(); }

    private:
        const Ptr guard;

        JUCE_DECLARE_NON_COPYABLE (ScopedEntry)
    };
};

//==============================================================================
/** Base of all listeners. */
class Base : protected juce::ValueTree::Listener,
             protected juce::AsyncUpdater
{
public:
    ~Base() override = default;

    /** For a tree that several threads use: the listener enters the guard to join, to leave, and for every callback. Call it
        before setCallback. */
    void setGuard (Guard::Ptr newGuard)     { guard = std::move (newGuard); }

protected:
    Base() = default;

    bool isDeferred() const noexcept { return mode == AsyncMode::Asynchronously || mode == AsyncMode::Coallescated; }

    /** Changes that wait for the message thread, each kept once.

        What a callback itself changes during the delivery isn't reported again: listeners that correct each other would
        never come to rest. Other threads never wait for callbacks.
    */
    template <typename Entry>
    class Queue
    {
    public:
        /** Returns true if a delivery has to be triggered. */
        bool add (const Entry& entry)
        {
            if (deliverer == juce::Thread::getCurrentThreadId())
                return false;

            const juce::ScopedLock sl (lock);
            entries.addIfNotAlreadyThere (entry);
            return true;
        }

        void clear()
        {
            const juce::ScopedLock sl (lock);
            entries.clear();
        }

        template <typename Function>
        void deliver (Function&& function)
        {
            juce::Array<Entry> delivered;

            {
                const juce::ScopedLock sl (lock);
                delivered.swapWith (entries);
            }

            deliverer = juce::Thread::getCurrentThreadId();

            for (auto& entry : delivered)
                function (entry);

            deliverer = nullptr;
        }

    private:
        juce::CriticalSection lock;
        juce::Array<Entry> entries;
        std::atomic<juce::Thread::ThreadID> deliverer { nullptr };
    };

    AsyncMode mode = AsyncMode::Inactive;
    Guard::Ptr guard;

    JUCE_DECLARE_NON_COPYABLE (Base)
};

//==============================================================================
/** Watches properties of the tree itself. */
class PropertyListener : public Base
{
public:
    using Callback = std::function<void (const juce::Identifier& id, const juce::var& value)>;

    ~PropertyListener() override;

    /** Reports the present values at once, or later, as the mode says. A coalesced call has the id "Coallescated" and no
        value: read there what you need. */
    void setCallback (juce::ValueTree treeToWatch, const PropertyIds& idsToWatch, AsyncMode, Callback);

private:
    void valueTreePropertyChanged (juce::ValueTree&, const juce::Identifier&) override;
    void handleAsyncUpdate() override;
    void report (const juce::Identifier&);

    juce::ValueTree tree;
    PropertyIds ids;
    Callback callback;
    Queue<juce::Identifier> pending;
};

//==============================================================================
/** Watches properties of the tree and of all trees below it, synchronously. */
class RecursivePropertyListener : public Base
{
public:
    using Callback = std::function<void (const juce::ValueTree& changedTree, const juce::Identifier& id)>;

    ~RecursivePropertyListener() override;

    void setCallback (juce::ValueTree treeToWatch, const PropertyIds& idsToWatch, Callback);

private:
    void valueTreePropertyChanged (juce::ValueTree&, const juce::Identifier&) override;
    void handleAsyncUpdate() override {}

    juce::ValueTree tree;
    PropertyIds ids;
    Callback callback;
};

//==============================================================================
/** Watches the children of the tree. */
class ChildListener : public Base
{
public:
    using Callback = std::function<void (const juce::ValueTree& child, bool wasAdded)>;

    ~ChildListener() override;

    /** Reports the present children as added, at once or later. That callback must not change the list of children.
        Coalesced means the same as asynchronous here. */
    void setCallback (juce::ValueTree treeToWatch, AsyncMode, Callback);

protected:
    /** Also accept the children of all trees below. */
    bool includeSubtree = false;

    void valueTreeChildAdded (juce::ValueTree& parent, juce::ValueTree& child) override;
    void valueTreeChildRemoved (juce::ValueTree& parent, juce::ValueTree& child, int) override;

private:
    struct Change
    {
        bool operator== (const Change&) const = default;

        juce::ValueTree child;
        bool wasAdded = false;
    };

    void handleAsyncUpdate() override;
    void report (const juce::ValueTree& parent, const Change&);

    juce::ValueTree tree;
    Callback callback;
    Queue<Change> pending;
};

/** Watches the children of every tree of one type, at any depth. */
class RecursiveTypedChildListener : public ChildListener
{
public:
    RecursiveTypedChildListener() { includeSubtree = true; }

    /** Call it before setCallback. */
    void setWatchedType (const juce::Identifier& type) { watchedType = type; }

private:
    void valueTreeChildAdded (juce::ValueTree& parent, juce::ValueTree& child) override;
    void valueTreeChildRemoved (juce::ValueTree& parent, juce::ValueTree& child, int) override;

    juce::Identifier watchedType;
};

//==============================================================================
/** Reports that the tree was taken out of its parent. */
class RemoveListener : public Base
{
public:
    using Callback = std::function<void (juce::ValueTree& removedTree)>;

    ~RemoveListener() override;

    /** A tree without a parent is watched from the next message on, when it will have one.

        With ancestors, the removal of a tree above the watched one is reported in place of its own; what hangs directly
        on the root doesn't count.
    */
    void setCallback (juce::ValueTree treeToWatch, AsyncMode, bool watchAncestors, Callback);

private:
    void attach (const juce::ValueTree& treeToWatch, AsyncMode, bool shouldWatchAncestors, const Callback&);
    bool concerns (const juce::ValueTree& parentOfRemoved, const juce::ValueTree& removed) const;

    void valueTreeChildRemoved (juce::ValueTree&, juce::ValueTree&, int) override;
    void handleAsyncUpdate() override;

    bool watchAncestors = false;
    Callback callback;
    juce::ValueTree parent, tree;

    ORVA_WEAK_REFERENCEABLE
};

//==============================================================================
/** While it exists, nobody may add, remove or move children of the tree. Debug builds stop there. */
class IterationProtector : public Base
{
public:
    explicit IterationProtector (const juce::ValueTree& t) : tree (t) { tree.addListener (this); }
    ~IterationProtector() override { tree.removeListener (this); }

private:
    void valueTreeChildAdded (juce::ValueTree& p, juce::ValueTree&) override          { jassert (p != tree); }
    void valueTreeChildRemoved (juce::ValueTree& p, juce::ValueTree&, int) override   { jassert (p != tree); }
    void valueTreeChildOrderChanged (juce::ValueTree& p, int, int) override           { jassert (p != tree); }
    void handleAsyncUpdate() override {}

    juce::ValueTree tree;
};

} // namespace orva::valuetree
