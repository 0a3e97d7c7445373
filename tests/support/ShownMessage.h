#pragma once

#include "core/controller/OverlayMessageBroadcaster.h"
#include "tests/support/Messages.h"

namespace orva::test
{

/** The last message that an instance has for its user, as an open editor shows it. */
struct ShownMessage : OverlayMessageBroadcaster::Listener
{
    explicit ShownMessage (OverlayMessageBroadcaster& instance)                         { instance.addOverlayListener (this); }
    void handleOverlayMessage (int newState, const juce::String& newText) override      { state = newState; text = newText; }

    /** The text since the last call. */
    juce::String take()
    {
        pumpMessages (50);
        return std::exchange (text, {});
    }

    int state = 0;
    juce::String text;
};

} // namespace orva::test
