/*
 * Records drawing steps into a private list, or into the innermost open layer, until flush swaps
 * that list with the published one and has the listeners told on the message thread. Players fetch
 * a copy of the published list and draw from it. One lock guards the recording, and a spin lock
 * guards the published list during the swap and the copy.
 */
#include "scripting/graphics/DrawActions.h"
#include "base/debug/ScriptComplaint.h"

namespace orva::DrawActions
{

void ActionLayer::draw (juce::Graphics& g)
{
    for (auto& action : actions)
        action->draw (g);

    if (postActions.empty() || ownImage.isNull())
        return;

    // Shared by the post actions, which run in the order they were added, each on the pixels that
    // the one before left.
    juce::OwnedArray<WorkBuffer> workBuffers;
    juce::Image::BitmapData pixels (ownImage, juce::Image::BitmapData::readWrite);
    PostActionTarget target (workBuffers, pixels);

    for (auto& action : postActions)
        action (target, ownImage, ownImageScale);
}

//==============================================================================
void Handler::addAction (ActionBase::Ptr action)
{
    const juce::ScopedLock sl (recording);

    if (layerStack.isEmpty())
        recordedList.push_back (std::move (action));
    else
        layerStack.getLast()->addAction (std::move (action));
}

static void complainWithoutLayer()
{
    ScriptComplaint::add ([] { return "There is no layer: beginLayer begins one"; });
}

void Handler::addPostAction (PostAction action)
{
    const juce::ScopedLock sl (recording);

    if (layerStack.isEmpty())
        complainWithoutLayer();
    else
        layerStack.getLast()->addPostAction (std::move (action));
}

void Handler::beginLayer (bool startsWithParentSnapshot)
{
    const juce::ReferenceCountedObjectPtr<ActionLayer> layer (new ActionLayer (startsWithParentSnapshot));
    const juce::ScopedLock sl (recording);
    // Added before it goes on the stack, or the layer would become its own child and draw without
    // end. addAction takes the same lock again, which a juce::CriticalSection allows.
    addAction (layer.get());
    layerStack.add (layer);
}

void Handler::endLayer()
{
    const juce::ScopedLock sl (recording);

    if (layerStack.isEmpty())
        complainWithoutLayer();

    layerStack.removeLast();
}

void Handler::clearRecorded()
{
    const juce::ScopedLock sl (recording);
    layerStack.clear();
    recordedList.clear();
}

std::vector<ActionBase::Ptr> Handler::takeRecorded()
{
    const juce::ScopedLock sl (recording);
    layerStack.clear();
    return std::exchange (recordedList, {});
}

void Handler::flush()
{
    {
        const juce::ScopedLock sl (recording);
        // Closed first, so that later calls can't add to a layer that players already draw.
        layerStack.clear();

        {
            const juce::SpinLock::ScopedLockType publishing (lock);
            paintList.swap (recordedList);
        }

        recordedList.clear();   // the drawing before this one, deleted without the players' lock
    }

    // Several flushes before the message thread gets to it give one callback.
    triggerAsyncUpdate();
}

std::vector<ActionBase::Ptr> Handler::getActions() const
{
    std::vector<ActionBase::Ptr> actions;
    actions.reserve (64);   // mostly enough, and allocated without the lock

    const juce::SpinLock::ScopedLockType sl (lock);
    actions = paintList;
    return actions;
}

} // namespace orva::DrawActions
