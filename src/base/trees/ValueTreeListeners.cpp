/*
 * Watches JUCE value trees and passes the changes that matter to a callback, at once or later on
 * the message thread. Setting a callback leaves the old tree, joins the new one and stores the
 * mode that decides the path. A synchronous change goes straight to the callback; a deferred one
 * triggers an async update, before which the property and child listeners put an entry in their
 * queue. Joining, leaving and deferred delivery happen inside the optional guard.
 */
#include "base/trees/ValueTreeListeners.h"

namespace orva::valuetree
{

namespace
{
const juce::Identifier& getCoalescedId()
{
    static const juce::Identifier id ("Coallescated");
    return id;
}
} // namespace

//==============================================================================
PropertyListener::~PropertyListener()
{
    cancelPendingUpdate();
    const Guard::ScopedEntry entry (guard);
    tree.removeListener (this);
}

void PropertyListener::setCallback (juce::ValueTree treeToWatch, const PropertyIds& idsToWatch, AsyncMode newMode, Callback newCallback)
{
    const Guard::ScopedEntry entry (guard);
    tree.removeListener (this);
    tree = treeToWatch;
    // JUCE keeps the registration with this ValueTree object, not with the data it shares, so the
    // member is registered and not the parameter.
    tree.addListener (this);

    ids = idsToWatch;
    callback = std::move (newCallback);
    mode = newMode;

    // Ids still queued for the old tree would otherwise be delivered with values of the new one.
    if (isDeferred())
        pending.clear();

    for (const auto& id : PropertyIds (ids))
        report (id);
}

void PropertyListener::valueTreePropertyChanged (juce::ValueTree& changedTree, const juce::Identifier& id)
{
    if (changedTree == tree && ids.contains (id))
        report (id);
}

void PropertyListener::report (const juce::Identifier& id)
{
    // The coalesced mode queues one fixed id for all properties: changes to three of them leave
    // one entry and cause one callback. Inactive matches neither branch.
    if (mode == AsyncMode::Synchronously)
        callback (id, tree[id]);
    else if (isDeferred() && pending.add (mode == AsyncMode::Coallescated ? getCoalescedId() : id))
        triggerAsyncUpdate();
}

void PropertyListener::handleAsyncUpdate()
{
    const Guard::ScopedEntry entry (guard);
    // The value is read now and not when the change was queued: a property set to 1, 2 and 3
    // before delivery arrives once, with 3.
    pending.deliver ([this] (const juce::Identifier& id) { callback (id, tree[id]); });
}

//==============================================================================
RecursivePropertyListener::~RecursivePropertyListener()
{
    const Guard::ScopedEntry entry (guard);
    tree.removeListener (this);
}

void RecursivePropertyListener::setCallback (juce::ValueTree treeToWatch, const PropertyIds& idsToWatch, Callback newCallback)
{
    const Guard::ScopedEntry entry (guard);
    tree.removeListener (this);
    tree = treeToWatch;
    tree.addListener (this);

    ids = idsToWatch;
    callback = std::move (newCallback);
    mode = AsyncMode::Synchronously;
}

void RecursivePropertyListener::valueTreePropertyChanged (juce::ValueTree& changedTree, const juce::Identifier& id)
{
    // Without a comparison with tree, changes below it pass too, since JUCE reports them to
    // listeners further up.
    if (ids.contains (id))
        callback (changedTree, id);
}

//==============================================================================
ChildListener::~ChildListener()
{
    cancelPendingUpdate();
    const Guard::ScopedEntry entry (guard);
    tree.removeListener (this);
}

void ChildListener::setCallback (juce::ValueTree treeToWatch, AsyncMode newMode, Callback newCallback)
{
    const Guard::ScopedEntry entry (guard);
    tree.removeListener (this);
    mode = newMode;
    tree = treeToWatch;
    tree.addListener (this);
    callback = std::move (newCallback);

    if (isDeferred())
        pending.clear();

    const IterationProtector protector (tree);

    // Only direct children are reported here, also when includeSubtree is set.
    for (const auto& child : tree)
        report (tree, { child, true });
}

void ChildListener::valueTreeChildAdded (juce::ValueTree& parent, juce::ValueTree& child)          { report (parent, { child, true }); }
void ChildListener::valueTreeChildRemoved (juce::ValueTree& parent, juce::ValueTree& child, int)   { report (parent, { child, false }); }

void ChildListener::report (const juce::ValueTree& parent, const Change& change)
{
    if (callback == nullptr || ! (includeSubtree || parent == tree))
        return;

    if (mode == AsyncMode::Synchronously)
        callback (change.child, change.wasAdded);
    else if (isDeferred() && pending.add (change))
        triggerAsyncUpdate();
}

void ChildListener::handleAsyncUpdate()
{
    const Guard::ScopedEntry entry (guard);
    pending.deliver ([this] (const Change& change) { callback (change.child, change.wasAdded); });
}

//==============================================================================
void RecursiveTypedChildListener::valueTreeChildAdded (juce::ValueTree& parent, juce::ValueTree& child)
{
    if (parent.hasType (watchedType))
        ChildListener::valueTreeChildAdded (parent, child);
}

void RecursiveTypedChildListener::valueTreeChildRemoved (juce::ValueTree& parent, juce::ValueTree& child, int index)
{
    if (parent.hasType (watchedType))
        ChildListener::valueTreeChildRemoved (parent, child, index);
}

//==============================================================================
RemoveListener::~RemoveListener()
{
    cancelPendingUpdate();
    // A message still queued by setCallback finds null from here on and attaches nothing.
    masterReference.clear();
    const Guard::ScopedEntry entry (guard);
    parent.removeListener (this);
}

void RemoveListener::setCallback (juce::ValueTree treeToWatch, AsyncMode newMode, bool shouldWatchAncestors, Callback newCallback)
{
    const Guard::ScopedEntry entry (guard);
    parent.removeListener (this);

    if (treeToWatch.getParent().isValid())
    {
        // attach enters the guard again on the same thread, so a guard has to be reentrant.
        attach (treeToWatch, newMode, shouldWatchAncestors, newCallback);
        return;
    }

    juce::MessageManager::callAsync ([self = WeakReference<RemoveListener> (this), treeToWatch, newMode, shouldWatchAncestors, newCallback]
    {
        if (self != nullptr)
            self->attach (treeToWatch, newMode, shouldWatchAncestors, newCallback);
    });
}

void RemoveListener::attach (const juce::ValueTree& treeToWatch, AsyncMode newMode, bool shouldWatchAncestors, const Callback& newCallback)
{
    const Guard::ScopedEntry entry (guard);
    parent.removeListener (this);

    watchAncestors = shouldWatchAncestors;
    mode = newMode;
    callback = newCallback;
    tree = treeToWatch;
    // JUCE reports a removal to listeners of the parent and of the trees above it, so the root
    // hears it for all ancestors.
    parent = watchAncestors ? tree.getRoot() : tree.getParent();
    parent.addListener (this);
}

void RemoveListener::handleAsyncUpdate()
{
    const Guard::ScopedEntry entry (guard);
    // This passes the watched tree, while the synchronous path passes the removed one, which may
    // be an ancestor.
    callback (tree);
}

bool RemoveListener::concerns (const juce::ValueTree& parentOfRemoved, const juce::ValueTree& removed) const
{
    // With inner watched inside middle, inside outer, inside the root: removing middle from outer
    // counts, removing outer from the root or inner from middle doesn't, since isAChildOf is
    // strict at both ends.
    if (watchAncestors)
        return tree.isAChildOf (removed) && parentOfRemoved.isAChildOf (parent);

    return parentOfRemoved == parent && removed == tree;
}

void RemoveListener::valueTreeChildRemoved (juce::ValueTree& parentOfRemoved, juce::ValueTree& removed, int)
{
    if (! concerns (parentOfRemoved, removed))
        return;

    if (mode == AsyncMode::Asynchronously)
        triggerAsyncUpdate();
    else
        callback (removed);
}

} // namespace orva::valuetree
