#pragma once

#include "nodes/network/ConnectionBase.h"

namespace scriptnode
{

/** A parameter of a container, which drives any number of parameters in the graph and switches nodes on and off. None ever drives itself,
    in whatever way: who would close a circle isn't connected. */
class MacroParameter : public NodeParameter
{
public:
    MacroParameter (NodeBase& container, const juce::ValueTree& data);

    /** The tree with the connections. */
    juce::ValueTree getConnectionTree() const;

    /** Null when there is none. */
    ConnectionBase* findConnectionTo (const NodeParameter&) const;

    /** Called at the end of an edit. Connections that lead nowhere are taken out of the tree. True when the targets want the present
        value, as they get it when the graph is opened again: a connection is new or works in another way, the parameter has another
        range, or its container has come into the graph. */
    bool rebuildCallback (DspNetwork&);

    /** Whether it drives the other one, directly or over others; itself, too. With the tree lock held. */
    bool leadsTo (const NodeParameter&) const;

    /** Whether the connection switches a node on and off. */
    static bool isSwitch (const juce::ValueTree& connection);

    /** Switches compare the place in the range, from 0 to 1, multiplied by this. */
    static double getSwitchScale (const ParameterRange& range) noexcept    { return juce::jlimit (1.0, 9000.0, range.end); }

    void addTargetsTo (ParameterDrivers&) const;

    /** Whether a target has listened to another macro parameter until now, and wants the value of this one. */
    bool hasNewListeners (const ParameterDrivers&) const;

    MacroParameter* asMacro() noexcept override     { return this; }

private:
    class Connection;

    void send (double value);

    // With the tree lock held
    std::vector<juce::ReferenceCountedObjectPtr<Connection>> connections;
    bool isInGraph = false;

    struct Target
    {
        /** Takes the macro parameter's own value, and makes it the target's own. */
        DspHelpers::Setter store;

        /** Takes the value that the macro parameter has while something modulates it. The target keeps its own beside it. */
        DspHelpers::Setter drive;

        /** Called when nothing modulates the macro parameter any more. */
        std::function<void()> release;
    };

    struct Sender
    {
        ParameterRange inputRange { 0.0, 1.0 };
        std::vector<Target> targets;
    };

    Sender sender;          // with the network lock held
};

} // namespace scriptnode
