#pragma once

#include "nodes/NodeNames.h"

namespace scriptnode
{

using ParameterRange = juce::NormalisableRange<double>;

/** A range whose knob has the given value at its middle. */
ParameterRange rangeWithCentre (double start, double end, double interval, double centre);

/** The choice for an index; `numChoices`, the last of the enumeration, for an index outside. */
template <typename Choice>
constexpr Choice getChoice (double index, Choice numChoices) noexcept
{
    return index > -1.0 && index < static_cast<double> (numChoices) ? static_cast<Choice> (static_cast<int> (index)) : numChoices;
}

/** How an algorithm declares one parameter. A stored network has its own value and range, which win over these. */
struct ParameterData
{
    using Callback = std::function<void (double)>;

    explicit ParameterData (const juce::String& parameterId) : ParameterData (parameterId, ParameterRange (0.0, 1.0), 0.0, {}) {}

    ParameterData (const juce::String& parameterId, const ParameterRange& r, double initial, Callback c)
        : id (parameterId), range (r), defaultValue (initial), callback (std::move (c))
    {
    }

    /** A choice, whose value is an index. */
    ParameterData (const juce::String& parameterId, const juce::StringArray& names, double initial, Callback c)
        : ParameterData (parameterId, ParameterRange (0.0, 1.0), initial, std::move (c))
    {
        setParameterValueNames (names);
    }

    void setDefaultValue (double newDefault)     { defaultValue = newDefault; }
    void setCallback (Callback newCallback)      { callback = std::move (newCallback); }

    /** Two names or more make the range that of their indexes. */
    void setParameterValueNames (const juce::StringArray& names);

    /** The parameter as a new node stores it. */
    juce::ValueTree createValueTree() const;

    // Inside compound nodes, where the range is that of a connection

    /** Calls it with the value of the range that a value from 0 to 1 stands for. */
    void operator() (double position) const;
    void callUnscaled (double value) const;

    /** For a parameter "Bypassed": it is off, so the node is on, while the value lies within the range. */
    void setBypass (double value) const;

    juce::String id;
    ParameterRange range;
    double defaultValue;
    Callback callback;
    juce::StringArray valueNames;
};

using ParameterList = juce::Array<ParameterData>;

} // namespace scriptnode
