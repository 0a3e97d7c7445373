#pragma once

#include <juce_audio_utils/juce_audio_utils.h>

namespace orva
{

class CustomKeyboardState;

/** Draws the keys of a keyboard. The state holds the colours that single keys may have. */
class CustomKeyboardLookAndFeelBase : public juce::LookAndFeel_V3
{
public:
    virtual void drawKeyboardBackground (juce::Graphics&, int width, int height) = 0;
    virtual void drawWhiteNote (const CustomKeyboardState&, int noteNumber, juce::Graphics&, juce::Rectangle<int> area, bool isDown, bool isOver) = 0;
    virtual void drawBlackNote (const CustomKeyboardState&, int noteNumber, juce::Graphics&, juce::Rectangle<int> area, bool isDown, bool isOver) = 0;
};

/** Keys as pictures, as drawings with gradients, or flat in the colours of the interface. */
class CustomKeyboardLookAndFeel : public CustomKeyboardLookAndFeelBase
{
public:
    CustomKeyboardLookAndFeel();

    void drawKeyboardBackground (juce::Graphics&, int width, int height) override;
    void drawWhiteNote (const CustomKeyboardState&, int noteNumber, juce::Graphics&, juce::Rectangle<int> area, bool isDown, bool isOver) override;
    void drawBlackNote (const CustomKeyboardState&, int noteNumber, juce::Graphics&, juce::Rectangle<int> area, bool isDown, bool isOver) override;

    /** The flat style needs both. */
    bool useVectorGraphics = false, useFlatStyle = false;

    /** Of the flat style. The highlight outlines its keys, and lies over the key under the mouse in the other one. */
    juce::Colour flatWhiteColour { 0xff646464 }, flatBlackColour { 0xff8b0000 }, highlightColour { 0x1eff0000 }, pressedColour { 0x00000000 };

private:
    void drawFlatNote (juce::Graphics&, juce::Rectangle<float> key, float corner, juce::Colour, bool isDown) const;
    void drawWhiteVector (juce::Graphics&, juce::Rectangle<float> area, juce::Colour keyColour, bool isDown, bool isOver) const;
    void drawBlackVector (juce::Graphics&, juce::Rectangle<float> area, juce::Colour keyColour, bool isDown, bool isOver) const;
    void drawWhitePicture (juce::Graphics&, juce::Rectangle<int> area, juce::Colour keyColour, const juce::String& label, bool isDown, bool isOver) const;
    void drawBlackPicture (juce::Graphics&, juce::Rectangle<int> area, juce::Colour keyColour, bool isDown, bool isOver) const;

    const juce::Image blackKeyDown, blackKeyUp, whiteKeyDown, whiteKeyUp;
};

} // namespace orva
