#include "core/macros/ParameterLookup.h"
#include "core/tree/ScriptModule.h"

namespace orva
{

int findParameterIndex (const Processor& processor, const juce::String& parameterName, int expectedIndex)
{
    const auto isExpected = parameterName.isNotEmpty() && expectedIndex >= 0
                             && processor.getIdentifierForParameterIndex (expectedIndex).toString() == parameterName;

    return isExpected ? expectedIndex : indexOfAttribute (processor, parameterName);
}

int findSavedParameter (const Processor& processor, const juce::String& parameterName, int savedIndex)
{
    if (const auto index = findParameterIndex (processor, parameterName, savedIndex); index >= 0)
        return index;

    return dynamic_cast<const ScriptModule*> (&processor) != nullptr ? -1 : savedIndex;
}

} // namespace orva
