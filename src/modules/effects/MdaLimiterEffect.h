#pragma once

#include "modules/effects/MdaEffectWrapper.h"

namespace orva
{

/** The limiter, with parameters from 0 to 1. Two ids name each other's time: old scripts and presets rely on it. */
class MdaLimiterEffect : public MdaEffectWrapper
{
public:
    MdaLimiterEffect (MainController*, const juce::String& id);

private:
    static const Attribute attributes[];
};

} // namespace orva
