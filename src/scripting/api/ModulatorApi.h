#pragma once

#include "scripting/ScriptingNames.h"
#include "scripting/engine/api/ApiClass.h"
#include "scripting/engine/api/ScriptingObject.h"

namespace orva::ScriptingApi
{

/** "Modulator": the module itself, for the scripts of modulators. */
class ModulatorApi : public ScriptingObject,
                     public ApiClass
{
public:
    explicit ModulatorApi (ProcessorWithScriptingContent*);

    juce::Identifier getObjectName() const override     { return "Modulator"; }

    /** Moves there within the usual time. */
    void setIntensity (float newIntensity);

    /** Without telling anybody. */
    void setBypassed (bool shouldBeBypassed);
};

} // namespace orva::ScriptingApi
