#pragma once

#include "scripting/ScriptingNames.h"
#include "scripting/engine/api/ApiClass.h"

namespace orva
{

class ModulatorSynth;

namespace ScriptingApi
{

/** "ModuleIds": the types of modules that the chains of a synthesiser take, by name. */
class ModuleIds : public ApiClass
{
public:
    explicit ModuleIds (ModulatorSynth* owner);

    juce::Identifier getObjectName() const override     { return "ModuleIds"; }

private:
    explicit ModuleIds (const juce::StringArray& sortedTypeIds);
};

} // namespace ScriptingApi
} // namespace orva
