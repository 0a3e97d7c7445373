#include "nodes/algorithm/ParameterData.h"
#include "nodes/network/DspHelpers.h"
#include "nodes/network/PropertyIds.h"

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
    juce::ValueTree tree (PropertyIds::Parameter);
    DspHelpers::storeRangeInValueTree (tree, range);
    tree.setProperty (PropertyIds::ID, id, nullptr);
    tree.setProperty (PropertyIds::Value, defaultValue, nullptr);
    return tree;
}

void ParameterData::operator() (double position) const
{
    callUnscaled (DspHelpers::convertFrom0To1 (range, position));
}

void ParameterData::callUnscaled (double value) const
{
    if (callback != nullptr)
        callback (value);
}

void ParameterData::setBypass (double value) const
{
    callUnscaled (value >= range.start && value < juce::jmax (range.start, range.end) ? 0.0 : 1.0);
}

} // namespace scriptnode
