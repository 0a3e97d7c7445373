#pragma once

#include "tests/nodes/TestGraph.h"
#include "tests/units/Table.h"

namespace orva::units
{

/** A container for the nodes. In a graph with voices, one of them is heard. */
struct Place
{
    juce::String container;
    bool hasVoices = false, isTypical = false;
};

/** A node in a graph, such as "core.gain", or one that moves a setting of another: "core.ramp > math.add.Value". */
class NodePlayer : public Player
{
public:
    NodePlayer (const juce::String& type, double rate, int blockSize, const Place&);

    /** A parameter of the first node, or the "Tempo" of the host. */
    void set (const juce::String& setting, double value) override;

    /** Without voices, the graph hears of notes like the nodes in a MIDI chain. */
    void send (const juce::MidiMessage&) override;

private:
    void process (juce::AudioBuffer<float>& block) override    { graph.process (block, voice); }

    scriptnode::test::TestGraph graph;
    const juce::String node;
    const int voice;
};

} // namespace orva::units
