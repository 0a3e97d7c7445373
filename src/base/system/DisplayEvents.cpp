#include "base/system/DisplayEvents.h"

#include <juce_events/native/juce_linux_EventLoopInternal.h>
#include <sys/socket.h>

namespace orva
{

/** Of all that the message loop watches, only the display is at the other end of a socket with a name. */
static bool isDisplay (int file)
{
    sockaddr_storage address {};
    socklen_t length = sizeof (address);
    return getpeername (file, reinterpret_cast<sockaddr*> (&address), &length) == 0 && length > sizeof (address.ss_family);
}

DisplayEvents::DisplayEvents()
{
    startTimer (30);
}

bool DisplayEvents::wasJustClicked()
{
    const auto click = juce::Desktop::getInstance().getMainMouseSource().getLastMouseDownTime();
    const auto now = juce::Time::getMillisecondCounter();

    if (std::exchange (lastClick, click) != click)
        timeOfClick = now;

    return timeOfClick.has_value() && now - *timeOfClick < 300;
}

void DisplayEvents::timerCallback()
{
    wasJustClicked();

    for (const auto file : juce::LinuxEventLoopInternal::getRegisteredFds())
        if (isDisplay (file))
            return juce::LinuxEventLoopInternal::invokeEventLoopCallbackForFd (file);       // may delete this
}

} // namespace orva
