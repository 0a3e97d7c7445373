#pragma once

#include "nodes/network/NodeBase.h"

/** What a person does to the shape of a graph. The root can't be moved: for it nothing happens. */
namespace scriptnode::GraphActions
{

/** Moves the node into a new container in its place, together with the other selected nodes if it is one of them. */
void wrap (NodeBase&, const juce::String& containerPath);

/** The container whose children get single frames of as many channels as the node has. */
juce::String getFrameContainerPath (const NodeBase&);

/** Puts a receiving node before the node and a sending one behind it, which feeds it. */
void surroundWithFeedback (NodeBase&);

/** Inside, the channels are the middle and the sides. */
void surroundWithMidSide (NodeBase&);

/** Puts the network that a compound node was made from in its place, and selects it. */
void unfreeze (NodeBase&);

/** Puts the compound node that the network was made from, or exported to, in its place, and selects it. */
void freeze (NodeBase&);

} // namespace scriptnode::GraphActions
