#pragma once

#include "base/trees/ValueTreeConversion.h"
#include "nodes/algorithm/ParameterData.h"
#include "nodes/network/PropertyIds.h"

/** Writes down the network that a compound node stands for, as a graph would store it. */
namespace scriptnode::meta::snapshot
{

struct Connection
{
    juce::String node, parameter;
    ParameterRange range;
    const char* operation = "SetValue";
    const char* converter = "Identity";
    bool isInverted = false;

    /** The target of a modulation is the same without an operation. */
    juce::ValueTree createTree (const juce::Identifier& type) const;
};

class Node
{
public:
    Node (const juce::String& path, const juce::String& id, int numChannels = 2);

    Node& set (const juce::Identifier& property, const juce::var& value);
    Node& parameter (const juce::String& id, const ParameterRange&, double value, const std::vector<Connection>& = {});

    /** The last parameter follows a source of modulation. */
    Node& isModulated();

    Node& property (const juce::String& id, const juce::var& value);
    Node& modulates (const Connection&);
    Node& contains (const std::vector<Node>&);

    juce::String getText() const    { return compressValueTree (tree); }

private:
    juce::ValueTree getList (const juce::Identifier& type)    { return tree.getOrCreateChildWithName (type, nullptr); }

    juce::ValueTree tree;
};

// The ranges that nodes have by themselves
inline const ParameterRange unit { 0.0, 1.0, 0.01 }, decibels { rangeWithCentre (-100.0, 0.0, 0.1, -12.0) },
                            milliseconds { rangeWithCentre (0.0, 1000.0, 0.1, 100.0) };

} // namespace scriptnode::meta::snapshot
