#include "nodes/network/DspHelpers.h"
#include "nodes/network/PropertyIds.h"

namespace scriptnode::DspHelpers
{

ParameterRange getRangeFromValueTree (const juce::ValueTree& tree)
{
    const auto read = [&] (const juce::Identifier& id, double usual)
    {
        const double number = tree.getProperty (id, usual);
        return std::isfinite (number) ? number : usual;
    };

    const auto min = read (PropertyIds::MinValue, 0.0);
    auto max = read (PropertyIds::MaxValue, 1.0);

    if (min == max)
        max += 0.01;

    const auto isSwapped = min > max || static_cast<bool> (tree[PropertyIds::Inverted]);

    // JUCE's constructors don't take a range that starts at its greater end.
    ParameterRange range;
    range.start = isSwapped ? max : min;
    range.end = isSwapped ? min : max;
    range.interval = juce::jlimit (0.0001, 1.0, read (PropertyIds::StepSize, 0.01));
    range.skew = juce::jlimit (0.001, 100.0, read (PropertyIds::SkewFactor, 1.0));
    return range;
}

void storeRangeInValueTree (juce::ValueTree tree, const ParameterRange& range)
{
    tree.setProperty (PropertyIds::Inverted, false, nullptr);
    tree.setProperty (PropertyIds::MinValue, range.start, nullptr);
    tree.setProperty (PropertyIds::MaxValue, range.end, nullptr);
    tree.setProperty (PropertyIds::LowerLimit, range.start, nullptr);
    tree.setProperty (PropertyIds::UpperLimit, range.end, nullptr);
    tree.setProperty (PropertyIds::StepSize, range.interval, nullptr);
    tree.setProperty (PropertyIds::SkewFactor, range.skew, nullptr);
}

const juce::Array<juce::Identifier>& getRangePropertyIds()
{
    static const juce::Array<juce::Identifier> ids { PropertyIds::MinValue, PropertyIds::MaxValue, PropertyIds::StepSize,
                                                     PropertyIds::SkewFactor, PropertyIds::Converter, PropertyIds::OpType };
    return ids;
}

bool updateInvertedProperty (juce::ValueTree tree)
{
    const auto isPlain = [] (const juce::var& v) { return ! (v.isObject() || v.isArray() || v.isBinaryData() || v.isMethod()); };
    const auto& min = tree[PropertyIds::MinValue];
    const auto& max = tree[PropertyIds::MaxValue];

    // Files have texts, of which "4" comes after "16"
    const auto isInverted = isPlain (min) && isPlain (max) && static_cast<double> (min) > static_cast<double> (max);
    tree.setProperty (PropertyIds::Inverted, isInverted, nullptr);
    return isInverted;
}

//==============================================================================
static double limitTo0To1 (double value)    { return value > 0.0 ? juce::jmin (value, 1.0) : 0.0; }

static bool isIdentity (const ParameterRange& range)
{
    return range.start == 0.0 && range.end == 1.0 && range.skew == 1.0;
}

double convertTo0To1 (const ParameterRange& range, double value)
{
    if (isIdentity (range))
        return value;

    const auto position = limitTo0To1 ((value - range.start) / (range.end - range.start));
    return range.skew == 1.0 ? position : std::pow (position, range.skew);
}

double convertFrom0To1 (const ParameterRange& range, double position)
{
    return isIdentity (range) ? position : range.convertFrom0to1 (limitTo0To1 (position));
}

Setter getFunctionFrom0To1ForRange (const ParameterRange& range, bool isInverted, Setter setter)
{
    if (isIdentity (range))
    {
        if (! isInverted)
            return setter;

        return [set = std::move (setter)] (double value) { set (1.0 - value); };
    }

    return [range, isInverted, set = std::move (setter)] (double value)
    {
        set (convertFrom0To1 (range, isInverted ? 1.0 - value : value));
    };
}

double (*getConverter (const juce::Identifier& converter)) (double)
{
    const auto name = converter.toString();

    if (name == "SubtractFromOne")
        return [] (double v) { return limitTo0To1 (1.0 - v); };

    if (name == "Decibel2Gain")
        return [] (double v) { return juce::Decibels::decibelsToGain (v); };

    if (name == "Gain2Decibel" || name == "WetAmount")
        return [] (double v) { return juce::Decibels::gainToDecibels (v); };

    if (name == "DryAmount")
        return [] (double v) { return juce::Decibels::gainToDecibels (limitTo0To1 (1.0 - v)); };

    return nullptr;
}

Setter wrapIntoConversionLambda (const juce::Identifier& converter, Setter setter, const ParameterRange& range, bool isInverted)
{
    const auto name = converter.toString();

    if (name.isEmpty() || name == "Identity")
        return getFunctionFrom0To1ForRange (range, isInverted, std::move (setter));

    if (name == "SubtractFromOne")
        setter = getFunctionFrom0To1ForRange (range, false, std::move (setter));

    if (const auto convert = getConverter (converter))
        return [convert, set = std::move (setter)] (double value) { set (convert (value)); };

    return setter;
}

//==============================================================================
juce::ValueTree findNodeTree (juce::ValueTree part)
{
    while (part.isValid() && ! part.hasType (PropertyIds::Node))
        part = part.getParent();

    return part;
}

bool isConnection (const juce::ValueTree& tree)
{
    return tree.hasType (PropertyIds::Connection) || tree.hasType (PropertyIds::ModulationTarget);
}

juce::var createDragDescription (const juce::String& sourceNodeId, const juce::String& sourceParameterId, bool isModulationSource)
{
    const juce::DynamicObject::Ptr description (new juce::DynamicObject());
    description->setProperty (PropertyIds::ModulationTarget, isModulationSource);
    description->setProperty (PropertyIds::ID, sourceNodeId);
    description->setProperty (PropertyIds::ParameterId, sourceParameterId);
    return description.get();
}

juce::String getSourceNodeId (const juce::var& description)
{
    return description.isString() ? description.toString().upToFirstOccurrenceOf (".", false, false) : description[PropertyIds::ID].toString();
}

juce::String getSourceParameterId (const juce::var& description)
{
    return description.isString() ? description.toString().fromFirstOccurrenceOf (".", false, false)
                                  : description[PropertyIds::ParameterId].toString();
}

} // namespace scriptnode::DspHelpers
