#pragma once

#include "scripting/engine/api/ApiClass.h"
#include "scripting/engine/api/ScriptingObject.h"

namespace orva
{

/** The base of the objects that API functions hand out to scripts.

    A derived class names its kind with getObjectName and registers its functions and constants as every ApiClass does. */
class ConstScriptingObject : public ScriptingObject,
                             public ApiClass
{
public:
    ConstScriptingObject (ProcessorWithScriptingContent* ownerOfScript, Processor* ownerAsModule, int numConstants)
        : ScriptingObject (ownerOfScript, ownerAsModule), ApiClass (numConstants)
    {
    }

    juce::Identifier getInstanceName() const override           { return instanceName.isValid() ? instanceName : getObjectName(); }
    void setInstanceName (const juce::Identifier& newName)      { instanceName = newName; }

private:
    juce::Identifier instanceName;
};

} // namespace orva
