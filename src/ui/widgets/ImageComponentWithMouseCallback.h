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

    /** The first row. */
    void setOffset (int newOffset)                  { offset = newOffset; repaint(); }

    void paint (juce::Graphics&) override;

private:
    juce::Image image;
    float alpha = 1.0f;
    int offset = 0;
};

} // namespace orva
