#include "core/macros/ParameterLookup.h"
#include "core/tree/ScriptModule.h"

namespace orva
{

int findParameterIndex (const Processor& processor, const juce::String& parameterName, int expectedIndex)
{
    const auto hasName = [&] (int index)
    {
        const auto id = processor.getIdentifierForParameterIndex (index);
        return id.isValid() && id.toString() == parameterName;
    };

    if (expectedIndex >= 0 && hasName (expectedIndex))
        return expectedIndex;

    for (int i = 0, number = getNumAttributes (processor); i < number; ++i)
        if (hasName (i))
            return i;

    return -1;
}

int findSavedParameter (const Processor& processor, const juce::String& parameterName, int savedIndex)
{
    if (const auto index = findParameterIndex (processor, parameterName, savedIndex); index >= 0)
        return index;

    return dynamic_cast<const ScriptModule*> (&processor) != nullptr ? -1 : savedIndex;
}

} // namespace orva
