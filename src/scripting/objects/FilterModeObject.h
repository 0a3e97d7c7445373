#pragma once

#include "scripting/ScriptingNames.h"
#include "scripting/engine/api/ConstScriptingObject.h"

namespace orva::ScriptingObjects
{

/** The modes of the filter effects by name, such as `modes.LowPass`. */
class FilterModeObject : public ConstScriptingObject
{
public:
    explicit FilterModeObject (ProcessorWithScriptingContent*);

    juce::Identifier getObjectName() const override     { return "FilterModes"; }
};

} // namespace orva::ScriptingObjects
