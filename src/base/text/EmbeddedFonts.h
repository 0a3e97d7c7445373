#pragma once

#include <juce_graphics/juce_graphics.h>

namespace orva
{

/** The typefaces of the interface. They are made on first use and shared by all instances of the process. */
struct EmbeddedFonts
{
    /** Family "Oxygen". */
    static juce::Typeface::Ptr getBold();
    static juce::Typeface::Ptr getRegular();

    /** Family "Source Code Pro", for code. */
    static juce::Typeface::Ptr getMonospaced();
    static juce::Typeface::Ptr getMonospacedBold();

    static juce::Font getBoldFont (float height)        { return juce::Font (getBold()).withHeight (height); }
    static juce::Font getRegularFont (float height)     { return juce::Font (getRegular()).withHeight (height); }
    static juce::Font getMonospacedFont (float height)  { return juce::Font (getMonospaced()).withHeight (height); }
    static juce::Font getMonospacedBoldFont (float height)  { return juce::Font (getMonospacedBold()).withHeight (height); }

    /** The bold face that belongs to a font, at its height. Code has none, so its own comes back. */
    static juce::Font getBoldVariant (const juce::Font&);
};

} // namespace orva
