#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** What native code hands to a callback, such as a mouse event. Whoever makes an instrument hears of members that it never has. */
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
};

} // namespace orva
