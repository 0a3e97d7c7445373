#pragma once

#include "scripting/objects/ModuleHandle.h"

namespace orva
{

class EffectProcessor;

namespace ScriptingObjects
{

/** A script's handle on an effect. */
class ScriptingEffect : public ModuleWithChainsHandle
{
public:
    ScriptingEffect (ProcessorWithScriptingContent*, EffectProcessor*);

    juce::Identifier getObjectName() const override     { return "Effect"; }
};

} // namespace ScriptingObjects
} // namespace orva
