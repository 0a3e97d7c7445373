#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** Moves a file or folder to the desktop's trash, from where its owner can restore it; of a link, the link alone. False when its disk has
    none, or doesn't let it go: then it is where it was. juce::File::moveToTrash writes no note of that place, so desktops can't
    restore it. */
bool moveToTrash (const juce::File&);

/** The same for a file that is about to be replaced by another one: it stays until then. */
bool copyToTrash (const juce::File&);

} // namespace orva
