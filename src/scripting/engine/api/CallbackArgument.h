#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** An object that native code hands to a callback, such as a mouse event. Makers of instruments are told of misspelt members. */
class CallbackArgument : public juce::DynamicObject
{
public:
    /** Also of those that it has only at times. */
    virtual juce::StringArray getMemberNames()
    {
        juce::StringArray names;

        for (const auto& member : getProperties())
            names.add (member.name.toString());

        return names;
    }

    /** Only tells where the mouse is now: of several that wait for a busy script, the newest counts. */
    bool isMovement = false;
};

} // namespace orva
