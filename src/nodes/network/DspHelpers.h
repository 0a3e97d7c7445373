#pragma once

#include "nodes/algorithm/ParameterData.h"

/** Ranges, connections and nodes as a graph's value tree stores them. */
namespace scriptnode::DspHelpers
{

/** A range whose "Inverted" is set starts at its greater end. */
ParameterRange getRangeFromValueTree (const juce::ValueTree&);
void storeRangeInValueTree (juce::ValueTree, const ParameterRange&);

/** The properties that change what a connection sends. */
const juce::Array<juce::Identifier>& getRangePropertyIds();

/** Sets "Inverted" when the smaller end is entered as the greater one, and clears it otherwise. Returns what it is now. */
bool updateInvertedProperty (juce::ValueTree rangeTree);

/** The value between 0 and 1 that stands for a value of the range. */
double convertTo0To1 (const ParameterRange&, double value);

/** The other way. From 0 to 1 without skew, neither limits anything. */
double convertFrom0To1 (const ParameterRange&, double position);

//==============================================================================
using Setter = std::function<void (double)>;

/** A function that takes a value from 0 to 1 and sets its place in the range. From 0 to 1 without skew, nothing is limited. */
Setter getFunctionFrom0To1ForRange (const ParameterRange&, bool isInverted, Setter);

/** The function of a "Converter"; null for one that does nothing. */
double (*getConverter (const juce::Identifier&)) (double);

/** The same with a "Converter". All but "Identity" and "SubtractFromOne" have units of their own and don't use the range. */
Setter wrapIntoConversionLambda (const juce::Identifier& converter, Setter, const ParameterRange&, bool isInverted);

//==============================================================================
/** The tree of the node that this is a part of, or the node's tree itself. Invalid outside of nodes. */
juce::ValueTree findNodeTree (juce::ValueTree part);

/** Whether it is the connection of a macro parameter or of a modulation source. */
bool isConnection (const juce::ValueTree&);

/** Describes the source of a connection while it is dragged from one node to another. */
juce::var createDragDescription (const juce::String& sourceNodeId, const juce::String& sourceParameterId, bool isModulationSource);

/** Both also read "node.Parameter". */
juce::String getSourceNodeId (const juce::var& dragDescription);
juce::String getSourceParameterId (const juce::var& dragDescription);

} // namespace scriptnode::DspHelpers
