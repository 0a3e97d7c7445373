#pragma once

#include "scripting/engine/api/ApiClass.h"

namespace orva::ScriptingApi
{

/** "Colours": named colours as numbers (0xAARRGGBB). */
class Colours : public ApiClass
{
public:
    Colours();

    juce::Identifier getObjectName() const override     { return "Colours"; }

    /** The same colour with another opacity, from 0 to 1. The result is a signed 32-bit number. */
    int withAlpha (int colour, Within<0, 1, double> alpha) const;
};

} // namespace orva::ScriptingApi
