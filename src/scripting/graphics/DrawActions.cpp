#include "scripting/graphics/DrawActions.h"

namespace orva::DrawActions
{

void Handler::flush()
{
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
