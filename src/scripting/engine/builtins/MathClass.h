#pragma once

#include "scripting/engine/api/ApiClass.h"

namespace orva::script
{

/** "Math" in scripts. Integers stay integers where the result is one. */
class MathClass : public ApiClass
{
public:
    MathClass();

    juce::Identifier getObjectName() const override     { static const juce::Identifier name ("Math"); return name; }
};

} // namespace orva::script
