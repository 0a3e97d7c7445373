#include "nodes/algorithm/ParameterData.h"

namespace scriptnode
{

ParameterRange rangeWithCentre (double start, double end, double interval, double centre)
{
    ParameterRange range (start, end, interval);
    range.setSkewForCentre (centre);
    return range;
}

void ParameterData::setParameterValueNames (const juce::StringArray& names)
{
    valueNames = names;

    if (names.size() > 1)
        range = { 0.0, names.size() - 1.0, 1.0 };
}

juce::ValueTree ParameterData::createValueTree() const
{
    return { "Parameter", { { "Inverted", false },
                            { "MinValue", range.start },
                            { "MaxValue", range.end },
                            { "LowerLimit", range.start },
                            { "UpperLimit", range.end },
                            { "StepSize", range.interval },
                            { "SkewFactor", range.skew },
                            { "ID", id },
                            { "Value", defaultValue } } };
}

} // namespace scriptnode
