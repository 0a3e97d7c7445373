#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** The framework's own colours of a widget. Look-and-feels read them from the widget itself, never from its parents; PopupLookAndFeel has
    those of a widget for which nobody has chosen any. */
struct WidgetColourIds
{
    static constexpr int backgroundColourId = static_cast<int> (0xff123532),    ///< a plain background
                         itemColourId       = static_cast<int> (0xff123533),    ///< the top of a widget's gradient
                         itemColour2Id      = static_cast<int> (0xff123534),    ///< its bottom
                         bgColourId         = static_cast<int> (0xff123535),    ///< the outline
                         textColourId       = static_cast<int> (0xff123536);    ///< texts and symbols

    static juce::Colour get (const juce::Component& widget, int id)    { return widget.findColour (id, false); }
};

} // namespace orva
