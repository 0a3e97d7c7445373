#pragma once

#include "scripting/graphics/DrawActions.h"

/** Effects of scripts on the pixels of a layer. Lengths are in pixels of the component. */
namespace orva::PostActions
{

using Target = DrawActions::PostActionTarget;

struct BoxBlur
{
    void operator() (Target& target, juce::Image&, float scale) const
    {
        target.boxBlur (juce::roundToInt ((float) size * scale));
    }

    int size;
};

struct Noise
{
    void operator() (Target& target, juce::Image&, float) const     { target.addNoise (amount); }

    float amount;
};

struct Desaturate
{
    void operator() (Target&, juce::Image&, float) const;
};

/** Keeps what lies inside the path, or outside it. */
struct Mask
{
    void operator() (Target&, juce::Image&, float scale) const;

    juce::Path path;
    bool invert;
};

/** Puts a shadow behind what has been drawn. */
struct DropShadow
{
    void operator() (Target&, juce::Image&, float scale) const;

    juce::Colour colour;
    int radius;
};

} // namespace orva::PostActions
