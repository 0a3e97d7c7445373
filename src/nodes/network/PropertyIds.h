#pragma once

#include <juce_core/juce_core.h>

/** The names in the value tree of a signal graph. */
namespace scriptnode::PropertyIds
{

// Trees
inline const juce::Identifier Network ("Network"), Node ("Node"), Nodes ("Nodes"), Parameters ("Parameters"), Parameter ("Parameter"),
                              Properties ("Properties"), Property ("Property"), Connections ("Connections"), Connection ("Connection"),
                              ModulationTargets ("ModulationTargets"), ModulationTarget ("ModulationTarget");

// Nodes
inline const juce::Identifier ID ("ID"), FactoryPath ("FactoryPath"), Bypassed ("Bypassed"), BypassRampTimeMs ("BypassRampTimeMs"),
                              DynamicBypass ("DynamicBypass"), NumChannels ("NumChannels"), LockNumChannels ("LockNumChannels"),
                              NodeColour ("NodeColour"), Comment ("Comment"), CommentWidth ("CommentWidth"), Folded ("Folded"),
                              ShowParameters ("ShowParameters"), FreezedPath ("FreezedPath"), FreezedId ("FreezedId"), Nameless ("Nameless");

// Properties, parameters and their ranges
inline const juce::Identifier Value ("Value"), PlayedText ("PlayedText"), Public ("Public"), Inverted ("Inverted"), MinValue ("MinValue"), MaxValue ("MaxValue"),
                              LowerLimit ("LowerLimit"), UpperLimit ("UpperLimit"), MidPoint ("MidPoint"), StepSize ("StepSize"),
                              SkewFactor ("SkewFactor");

// Connections
inline const juce::Identifier NodeId ("NodeId"), ParameterId ("ParameterId"), OpType ("OpType"), Converter ("Converter"),
                              Expression ("Expression"), Enabled ("Enabled");

} // namespace scriptnode::PropertyIds
