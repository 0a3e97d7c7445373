#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** The framework's own colours of a widget. Look-and-feels read them from the widget itself, never from its parents. */
struct WidgetColourIds
{
    static constexpr int backgroundColourId = static_cast<int> (0xff123532),    ///< a plain background
                         itemColourId       = static_cast<int> (0xff123533),    ///< the top of a widget's gradient
                         itemColour2Id      = static_cast<int> (0xff123534),    ///< its bottom
                         bgColourId         = static_cast<int> (0xff123535),    ///< the outline
                         textColourId       = static_cast<int> (0xff123536);    ///< texts and symbols

    static juce::Colour get (const juce::Component& widget, int id)    { return widget.findColour (id, false); }

    struct Default
    {
        int id;
        juce::uint32 colour;
    };

    /** The colours of a widget until somebody chooses others. */
    static constexpr Default defaults[]
    {
        { backgroundColourId, 0x00000000 },
        { itemColourId,       0x66333333 },
        { itemColour2Id,      0xfb111111 },
        { bgColourId,         0x4cffffff },
        { textColourId,       0xffffffff }
    };

    static void setDefaults (juce::Component&);
    static void setDefaults (juce::LookAndFeel&);
};

} // namespace orva
