#include "core/macros/ParameterLookup.h"
#include "core/tree/ScriptModule.h"

namespace orva
{

int findParameterIndex (const Processor& processor, const juce::String& parameterName)
{
    const auto* script = dynamic_cast<const ScriptModule*> (&processor);
    const auto numParameters = script != nullptr ? script->getNumScriptControls() : processor.getNumParameters();

    for (int i = 0; i < numParameters; ++i)
        if (processor.getIdentifierForParameterIndex (i).toString() == parameterName)
            return i;

    return -1;
}

} // namespace orva
