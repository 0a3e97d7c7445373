#pragma once

#include "ui/lookandfeel/GlobalOrvaLookAndFeel.h"

namespace orva
{

/** Draws one knob or button from a picture that holds all its states as frames of equal size. Without a fitting picture it
    is drawn as usual.

    Buttons have 2 frames (off, on) or 6 (off, on, both pressed, both under the mouse). */
class FilmstripLookAndFeel : public GlobalOrvaLookAndFeel
{
public:
    /** The frames stand below each other, or else side by side. */
    void setFilmstripImage (const juce::Image& newImage, int newNumStrips, bool shouldBeVertical);

    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool isHighlighted, bool isDown) override;
    void drawRotarySlider (juce::Graphics&, int x, int y, int width, int height, float proportion, float startAngle, float endAngle,
                           juce::Slider&) override;

    /** From pixels of the picture to pixels of the component. */
    float scaleFactor = 1.0f;

private:
    void drawStrip (juce::Graphics&, const juce::Component&, int index) const;

    int heightOfEachStrip = 0, widthOfEachStrip = 0;
    bool isVertical = true;
    juce::Image filmstripImage;
    int numStrips = 0;
};

} // namespace orva
