#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** For a menu that opens at the mouse. It belongs to a component: it is as large as that is on the screen, and closes with it. */
inline juce::PopupMenu::Options getMenuOptions (juce::Component& owner)
{
    return juce::PopupMenu::Options().withTargetComponent (owner).withMousePosition().withDeletionCheck (owner);
}

} // namespace orva
