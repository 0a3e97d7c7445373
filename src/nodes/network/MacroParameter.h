#pragma once

#include "nodes/network/ConnectionBase.h"

namespace scriptnode
{

/** A parameter of a container, which drives any number of parameters in the graph and switches nodes on and off. */
class MacroParameter : public NodeParameter
{
public:
    MacroParameter (NodeBase& container, const juce::ValueTree& data);

    /** The tree with the connections. */
    juce::ValueTree getConnectionTree() const;

    /** Null when there is none. */
    ConnectionBase* findConnectionTo (const NodeParameter&) const;

    /** Called at the end of an edit. Connections that lead nowhere are taken out of the tree. True when one is new or works in another
        way, or when the container has come into the graph: the targets want the present value then, as they get it when the graph is
        opened again. */
    bool rebuildCallback (DspNetwork&);

    void addTargetsTo (ParameterDrivers&) const;

    MacroParameter* asMacro() noexcept override     { return this; }

private:
    class Connection;

    void send (double value);

    // With the tree lock held
    std::vector<juce::ReferenceCountedObjectPtr<Connection>> connections;
    bool isInGraph = false;

    struct Sender
    {
        ParameterRange inputRange { 0.0, 1.0 };
        std::vector<DspHelpers::Setter> targets;
    };

    // With the network lock held
    Sender sender;
    bool isSending = false;
};

} // namespace scriptnode
