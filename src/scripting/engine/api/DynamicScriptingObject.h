#pragma once

#include "scripting/engine/api/ScriptingObject.h"

namespace orva
{

/** A script object whose functions are methods and whose state may be properties. Prefer ConstScriptingObject. */
class DynamicScriptingObject : public ScriptingObject,
                               public juce::DynamicObject
{
public:
    /** Registers the method "exists". */
    DynamicScriptingObject (ProcessorWithScriptingContent* ownerOfScript, Processor* ownerAsModule);

    virtual juce::Identifier getObjectName() const = 0;
};

} // namespace orva
