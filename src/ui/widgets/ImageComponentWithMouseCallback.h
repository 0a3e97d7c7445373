#pragma once

#include "ui/widgets/MouseCallbackComponent.h"

namespace orva
{

/** The component of a script image. It draws as many rows of the picture as fit into its shape, from a given one on, so a
    picture with several frames can be a strip. */
class ImageComponentWithMouseCallback : public MouseCallbackComponent,
                                        public juce::SettableTooltipClient
{
public:
    void setImage (const juce::Image& newImage)     { image = newImage; repaint(); }
    void setAlpha (float newAlpha)                  { alpha = newAlpha; repaint(); }

    /** The first row, in units of the scale. */
    void setOffset (int newOffset)                  { offset = newOffset; repaint(); }

    /** How many rows of the picture a unit of the offset stands for, at least 0.1: 2 for a picture in double size. */
    void setScale (double newScale)                 { scale = juce::jmax (0.1, newScale); repaint(); }

    void paint (juce::Graphics&) override;

private:
    juce::Image image;
    float alpha = 1.0f;
    int offset = 0;
    double scale = 1.0;
};

} // namespace orva
