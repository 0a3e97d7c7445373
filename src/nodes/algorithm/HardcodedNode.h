#pragma once

#include "nodes/algorithm/ParameterData.h"
#include "nodes/algorithm/RestorableNode.h"

namespace scriptnode
{

/** A parameter inside a compound node that several outer ones share: value * factor + offset. */
class CombinedParameter
{
public:
    /** The parameter begins with its default. */
    explicit CombinedParameter (const ParameterData& inner);

    const juce::String& getId() const noexcept    { return id; }

    // While it plays, too
    void setValue (double newValue)               { change (value, newValue); }
    void multiply (double newFactor)              { change (factor, newFactor); }
    void add (double newOffset)                   { change (offset, newOffset); }

    /** The operations are "SetValue", "Multiply" and "Add", as connections name them. Others change nothing. */
    void setRange (const juce::Identifier& operation, const ParameterRange&);

    /** Adds a converter of connections, such as "SubtractFromOne". It comes before the range. */
    void addConversion (const juce::Identifier& converter, const juce::Identifier& operation);

private:
    struct Input
    {
        double get() const;

        double value = 0.0;
        ParameterRange range { 0.0, 1.0 };
        double (*converter) (double) = nullptr;
    };

    Input* find (const juce::Identifier& operation);
    void change (Input&, double newValue);

    const ParameterData::Callback callback;
    const juce::String id;
    Input value, factor { 1.0 }, offset;
};

/** A network that is fixed in code: one node for the graph, several algorithms inside.

    In its `createParameters` it registers them, in their order. From then on their parameters and properties are known by names such
    as "gain.Smoothing", and the node's own parameters can be connected with them. */
class HardcodedNode : public RestorableNode
{
public:
    /** Also takes the algorithms that are registered inside this one. */
    void registerNode (OrvaDspBase& inner, const juce::String& id);

    /** Null for an unknown id. */
    OrvaDspBase* findNode (const juce::String& id) const;

    /** Empty for an algorithm that isn't registered yet. */
    juce::String getNodeId (const OrvaDspBase* inner) const;

protected:
    /** Call it when the algorithms inside are initialised. */
    void initialiseFrame (NodeBase& n)            { node = &n; }

    void setParameterDefault (const juce::String& id, double value);
    void setParameterDefaults (std::initializer_list<std::pair<const char*, double>>);
    void setNodeProperty (const juce::String& id, const juce::var& value);

    /** A copy that can be called with a value from 0 to 1, which stands for one of this range. It does nothing for an unknown id. */
    ParameterData getParameter (const juce::String& id, const ParameterRange&) const;

    /** The range is that of the operation. */
    CombinedParameter& getCombinedParameter (const juce::String& id, const ParameterRange&, const juce::Identifier& operation);

    /** Adds a parameter of the node's own. Its targets follow at once. */
    static void addParameter (ParameterList&, const ParameterData&);

private:
    struct InnerNode
    {
        OrvaDspBase* algorithm;
        juce::String id;
    };

    std::vector<InnerNode> nodes;
    ParameterList internalParameterList;
    std::vector<std::unique_ptr<CombinedParameter>> combinedParameters;
    NodeBase* node = nullptr;
};

} // namespace scriptnode
