#pragma once

#include <juce_graphics/juce_graphics.h>

namespace orva
{

/** Turns what scripts pass into what the drawing code needs. What can't be converted gives an empty value and a failure, or a
    ScriptComplaint when the caller doesn't want to know; nothing is thrown. */
namespace ApiHelpers
{
    /** A number that is fit for drawing: 0 for infinite ones and those that are none, and a million at most, since curves take the longer
        the larger they are. */
    float getNumber (const juce::var&);

    /** An integer is a colour as 0xAARRGGBB. A text is read as hexadecimal behind "0x", else as decimal. Anything else is
        transparent. */
    juce::Colour colourFromVar (const juce::var&);

    /** An array [x, y, width, height]. */
    juce::Rectangle<float> getRectangleFromVar (const juce::var&, juce::Result* = nullptr);
    juce::Rectangle<int> getIntRectangleFromVar (const juce::var&, juce::Result* = nullptr);

    /** An array [x, y]. */
    juce::Point<float> getPointFromVar (const juce::var&);

    /** The names of the "alignment" properties. An unknown one means "centred". */
    const juce::StringArray& getJustificationNames();
    juce::Justification getJustification (const juce::String& name, juce::Result* = nullptr);

    /** The members of an object, or none. */
    juce::NamedValueSet getMembers (const juce::var&);

    /** Complains when the example is a number, or true or false, and the value isn't. */
    bool checkKind (const juce::String& name, const juce::var& value, const juce::var& example);

    /** Complains of all members of an object that aren't among the keys which its owner reads. */
    void checkKeys (const juce::var& object, const juce::StringArray& keys, const juce::String& owner);
}

} // namespace orva
