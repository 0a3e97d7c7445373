/*
 * Turns a timer tick into one held press, if the pointer stayed near.
 */
#include "ui/widgets/TouchAndHoldComponent.h"

namespace orva
{

void TouchAndHoldComponent::UpdateTimer::timerCallback()
{
    stopTimer();

    if (distance < 8.0f)
        owner.touchAndHold (downPosition);
}

} // namespace orva
