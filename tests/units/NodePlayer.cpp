#include "tests/units/NodePlayer.h"

using scriptnode::test::TestGraph;
namespace PropertyIds = scriptnode::PropertyIds;

namespace orva::units
{

static juce::String getId (const juce::String& path)        { return path.fromFirstOccurrenceOf (".", false, false).upToFirstOccurrenceOf (".", false, false); }

static juce::ValueTree createTree (const juce::String& type, const juce::String& container)
{
    const auto isMulti = container == "container.multi", isForSources = container == "container.modchain";
    auto tree = TestGraph::createTree ({}, 2, isForSources ? "container.chain" : container);
    auto nodes = tree.getChild (0).getChildWithName (PropertyIds::Nodes);

    for (const auto& path : juce::StringArray::fromTokens (type, " ", {}))
    {
        if (path == ">")
            continue;

        auto node = TestGraph::createNode (path.upToFirstOccurrenceOf (".", true, false) + getId (path), getId (path), isMulti ? 1 : 2);

        if (isForSources && nodes.getNumChildren() == 0)
        {
            auto chain = TestGraph::createNode (container, "chain");
            chain.getOrCreateChildWithName (PropertyIds::Nodes, nullptr).appendChild (node, nullptr);
            node = chain;
        }

        nodes.appendChild (node, nullptr);
    }

    if (isMulti)
        nodes.appendChild (TestGraph::createNode ("math.mul", "other", 1), nullptr);

    return tree;
}

NodePlayer::NodePlayer (const juce::String& type, double sampleRate, int size, const Place& place)
    : Player (sampleRate, size), graph (createTree (type, place.container), place.hasVoices, 2, size), node (getId (type.upToFirstOccurrenceOf (" ", false, false))),
      voice (place.hasVoices ? 3 : scriptnode::ScriptNetwork::allVoices)
{
    graph.network->prepareToPlay (rate, blockSize);

    if (const auto target = type.fromFirstOccurrenceOf ("> ", false, false); target.isNotEmpty())
        graph.getNode (getId (target)).getParameter (target.fromLastOccurrenceOf (".", false, false))->addConnectionFrom (node);
}

void NodePlayer::set (const juce::String& setting, double value)
{
    if (setting == "Tempo of host")
        graph.instance.setHostBpm (value);
    else
        graph.set (node, setting, value);
}

void NodePlayer::send (const juce::MidiMessage& message)
{
    if (message.isNoteOn() && graph.network->isPolyphonic())
        graph.network->startVoice (voice, OrvaEvent (message));
    else
        graph.network->handleEvent (OrvaEvent (message.isAllSoundOff() ? juce::MidiMessage::noteOff (1, 69) : message), voice);
}

} // namespace orva::units
