#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

class MainController;

/** The choices that editors offer for properties of several kinds of controls. */
namespace PropertyChoices
{
    juce::StringArray getFontNames (const MainController&);
    juce::StringArray getFontStyles();

    /** "Load new File" and whatever else comes first, then the images of the instrument. */
    juce::StringArray getImages (MainController&, juce::StringArray firstChoices);

    /** The lines of a text that aren't blank. */
    juce::StringArray splitItems (const juce::String& items);
}

} // namespace orva
