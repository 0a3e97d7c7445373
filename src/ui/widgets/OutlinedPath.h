#pragma once

#include <juce_graphics/juce_graphics.h>

namespace orva
{

/** How curves look that have no colours of their own: a pale area with a soft glow, outlined and framed if wanted. The gradient
    covers the given size. */
void drawOutlinedPath (juce::Graphics&, const juce::Path&, int width, int height, bool drawBorder);

} // namespace orva
