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
        way: its target wants the present value then, as it gets it when the graph is opened again. */
    bool rebuildCallback (DspNetwork&);

    MacroParameter* asMacro() noexcept override     { return this; }

private:
    class Connection;

    void send (double value);

    std::vector<juce::ReferenceCountedObjectPtr<Connection>> connections;   // with the tree lock held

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
