#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** A menu of choices that leaves the keys to the host. JUCE's own box takes the arrow keys after a click, and also those that its open menu doesn't need:
    something else was chosen behind it. */
struct ChoiceBox : public juce::ComboBox
{
    using juce::ComboBox::ComboBox;

    bool keyPressed (const juce::KeyPress&) override    { return false; }
};

} // namespace orva
