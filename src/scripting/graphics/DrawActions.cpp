#include "scripting/graphics/DrawActions.h"

namespace orva::DrawActions
{

void ActionLayer::addPostAction (PostAction action)
{
    if (action.needsWorkBuffer)
        workBuffers.add (new WorkBuffer());

    postActions.push_back (std::move (action));
}

void ActionLayer::draw (juce::Graphics& g)
{
    for (auto& action : actions)
        action->draw (g);

    if (postActions.empty() || ownImage.isNull())
        return;

    juce::Image::BitmapData pixels (ownImage, juce::Image::BitmapData::readWrite);
    PostActionTarget target (workBuffers, pixels);

    for (auto& action : postActions)
        action.apply (target, ownImage, ownImageScale);
}

//==============================================================================
void Handler::addAction (ActionBase::Ptr action)
{
    if (auto* layer = getTopLayer())
        layer->addAction (std::move (action));
    else
        recordedList.push_back (std::move (action));
}

void Handler::beginLayer (bool startsWithParentSnapshot)
{
    const juce::ReferenceCountedObjectPtr<ActionLayer> layer (new ActionLayer (startsWithParentSnapshot));
    addAction (layer.get());
    layerStack.add (layer);
}

void Handler::endLayer()
{
    layerStack.removeLast();
}

void Handler::clearRecorded()
{
    layerStack.clear();
    recordedList.clear();
}

void Handler::flush()
{
    layerStack.clear();

    {
        const juce::SpinLock::ScopedLockType sl (lock);
        paintList.swap (recordedList);
    }

    recordedList.clear();   // the drawing before this one, deleted without the lock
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
