#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** How much smaller something of that size is drawn to fit into an area; 1 where there is room for it, or no area yet. */
inline float getScaleToFit (juce::Rectangle<int> area, int width, int height)
{
    return area.isEmpty() ? 1.0f : juce::jmin (1.0f, (float) area.getWidth() / (float) width, (float) area.getHeight() / (float) height);
}

/** Gives a component this area of its parent. One that needs more gets that, and is drawn smaller. */
inline void fitInto (juce::Component& component, juce::Rectangle<int> area, int neededWidth, int neededHeight)
{
    const auto scale = getScaleToFit (area, neededWidth, neededHeight);
    component.setTransform (juce::AffineTransform::scale (scale));
    component.setBounds ((area.toFloat() / scale).toNearestInt());
}

} // namespace orva
