#pragma once

#include "nodes/network/DspNetwork.h"
#include "tests/scripting/ScriptInstance.h"

namespace scriptnode::test
{

/** A signal graph in a script module, made from a tree and rendered directly.

        TestGraph graph ({ "core.oscillator", "core.gain" });
        auto sound = graph.render (512); */
struct TestGraph
{
    using Sound = juce::AudioBuffer<float>;

    static constexpr double sampleRate = 44100.0;

    /** A chain of new nodes. The id of each is the end of its path. */
    explicit TestGraph (const juce::StringArray& paths, bool isPolyphonic = false, int channels = 2, int blockSize = 512)
        : TestGraph (createTree (paths, channels), isPolyphonic, channels, blockSize)
    {
    }

    explicit TestGraph (std::initializer_list<juce::String> paths, bool isPolyphonic = false, int channels = 2, int blockSize = 512)
        : TestGraph (juce::StringArray (paths.begin(), static_cast<int> (paths.size())), isPolyphonic, channels, blockSize)
    {
    }

    explicit TestGraph (const juce::ValueTree& tree, bool isPolyphonic = false, int channels = 2, int blockSize = 512)
        : network (new DspNetwork (instance.script, tree, isPolyphonic)), numChannels (channels)
    {
        network->setNumChannels (channels);
        network->prepareToPlay (sampleRate, blockSize);
    }

    static juce::ValueTree createTree (const juce::StringArray& paths, int channels = 2, const juce::String& container = "container.chain")
    {
        auto root = createNode (container, "graph", channels);
        auto nodes = root.getOrCreateChildWithName (PropertyIds::Nodes, nullptr);

        for (const auto& path : paths)
            nodes.appendChild (createNode (path, path.fromFirstOccurrenceOf (".", false, false), channels), nullptr);

        return { PropertyIds::Network, { { PropertyIds::ID, "graph" } }, { root } };
    }

    static juce::ValueTree createNode (const juce::String& path, const juce::String& id, int channels = 2)
    {
        return { PropertyIds::Node, { { PropertyIds::ID, id }, { PropertyIds::FactoryPath, path }, { PropertyIds::NumChannels, channels } } };
    }

    /** Changes the sound in place. */
    bool process (Sound& sound, int voice = ScriptNetwork::allVoices, int start = 0, int numSamples = -1)
    {
        std::array<float*, maxChannels> channels {};

        for (int i = 0; i < sound.getNumChannels(); ++i)
            channels[static_cast<size_t> (i)] = sound.getWritePointer (i, start);

        return network->process ({ channels.data(), sound.getNumChannels(), numSamples < 0 ? sound.getNumSamples() - start : numSamples, voice });
    }

    /** The sound that the graph makes of silence. */
    Sound render (int numSamples, int voice = ScriptNetwork::allVoices)
    {
        Sound sound (numChannels, numSamples);
        sound.clear();
        process (sound, voice);
        return sound;
    }

    NodeBase& getNode (const juce::String& id) const
    {
        const auto node = network->getNodeWithId (id);
        REQUIRE (node != nullptr);
        return *node;
    }

    void set (const juce::String& node, const juce::String& parameter, double value) const
    {
        const auto found = getNode (node).getParameter (parameter);
        REQUIRE (found != nullptr);
        found->setValueAndStoreAsync (value);
    }

    orva::test::ScriptInstance instance;
    DspNetwork::Ptr network;
    const int numChannels;
};

} // namespace scriptnode::test
