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

//==============================================================================
using Range = juce::NormalisableRange<double>;

static bool isSame (const Range& a, const Range& b)     { return a.start == b.start && a.end == b.end; }

static std::optional<Range> findRangeOfControl (const Processor* processor, int attribute)
{
    const auto* script = dynamic_cast<const ScriptModule*> (processor);
    return script != nullptr ? script->getTravel (attribute) : std::nullopt;
}

bool isRangeOfControl (const Processor* processor, int attribute, const Range& whole)
{
    const auto present = findRangeOfControl (processor, attribute);
    return present && isSame (*present, whole);
}

void followControl (const Processor* processor, int attribute, Range& whole, Range& part)
{
    const auto present = findRangeOfControl (processor, attribute);

    if (! present || isSame (*present, whole))
        return;

    const auto move = [&] (double value, double positionInNoRange)
    {
        const auto position = whole.start < whole.end ? whole.convertTo0to1 (juce::jlimit (whole.start, whole.end, value)) : positionInNoRange;
        return present->snapToLegalValue (present->convertFrom0to1 (position));
    };

    const auto start = move (part.start, 0.0), end = move (part.end, 1.0);
    whole = part = *present;
    part.start = start;
    part.end = end;
}

} // namespace orva
