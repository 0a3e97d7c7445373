#include "core/macros/ParameterLookup.h"
#include "core/tree/ScriptModule.h"

namespace orva
{

int findParameterIndex (const Processor& processor, const juce::String& parameterName)
{
    const auto* script = dynamic_cast<const ScriptModule*> (&processor);
    const auto numParameters = processor.getNumParameters() + (script != nullptr ? script->getNumScriptControls() : 0);

    // The parameters of a signal graph may take the place of the controls.
    for (int i = 0;; ++i)
    {
        const auto id = processor.getIdentifierForParameterIndex (i);

        if (id.isNull() && i >= numParameters)
            return -1;

        if (id.isValid() && id.toString() == parameterName)
            return i;
    }
}

int findSavedParameter (const Processor& processor, const juce::String& parameterName, int savedIndex)
{
    if (const auto index = findParameterIndex (processor, parameterName); index >= 0)
        return index;

    return dynamic_cast<const ScriptModule*> (&processor) != nullptr ? -1 : savedIndex;
}

} // namespace orva
