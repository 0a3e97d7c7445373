#include "base/trees/ValueTreeConversion.h"
#include "nodes/algorithm/HardcodedNode.h"
#include "nodes/filters/FilterNodeBase.h"
#include "nodes/meta/WidthBandpass.h"
#include "tests/nodes/Alone.h"
#include "tests/nodes/TestGraph.h"
#include "tests/support/Messages.h"

using namespace scriptnode;
using namespace scriptnode::test;

namespace
{
    /** A graph of the one node, and one of the network that the node gives back. */
    struct Pair
    {
        explicit Pair (const juce::String& id) : node ({ "meta." + id }), network (restore (node.getNode (id))), name (id) {}

        static juce::ValueTree restore (NodeBase& compound)
        {
            auto tree = readCompressedValueTree (compound.getAsRestorableNode()->getSnippetText());
            tree.setProperty (PropertyIds::Bypassed, false, nullptr);
            return { PropertyIds::Network, { { PropertyIds::ID, compound.getNodeId() } }, { tree } };
        }

        void set (const juce::String& parameter, double value) const
        {
            node.set (name, parameter, value);
            network.set (name, parameter, value);
        }

        /** Plucks both in the same way. The greatest difference, against the greatest level. */
        double compare (int numBlocks)
        {
            juce::Random random (1);
            auto difference = 0.0f, peak = 0.0f;

            for (int block = 0; block < numBlocks; ++block)
            {
                Sound first (2, 64);

                for (int i = 0; i < 64; ++i)
                    for (int c = 0; c < 2; ++c)
                        first.setSample (c, i, (random.nextFloat() - 0.5f) * std::exp (-0.1f * static_cast<float> (block % 100)));

                auto second = first;
                node.process (first);
                network.process (second);
                peak = std::max (peak, first.getMagnitude (0, 64));

                for (int c = 0; c < 2; ++c)
                    second.addFrom (c, 0, first, c, 0, 64, -1.0f);

                difference = std::max (difference, second.getMagnitude (0, 64));
            }

            CHECK (peak > 0.01f);
            return difference / peak;
        }

        TestGraph node, network;
        const juce::String name;
    };
}

TEST_CASE ("Compound nodes sound as the network that they give back")
{
    const std::pair<const char*, std::vector<std::pair<const char*, double>>> cases[] {
        { "width_bandpass", { { "Frequency", 12000.0 }, { "Width", 0.7 }, { "Smoothing", 0.0 } } },
        { "filter_delay", { { "Time", 1.0 }, { "Feedback", 0.8 }, { "Frequency", 0.2 }, { "Channel", 0.5 }, { "Input", 0.9 } } },
        { "tremolo", { { "Mono Amount", 0.8 }, { "Stereo Amount", 0.5 }, { "Frequency", 1.0 } } },
        { "transient_designer", { { "Transients", 0.9 }, { "Attack", 70.0 }, { "Release", 800.0 } } }
    };

    for (const auto& [id, parameters] : cases)
    {
        CAPTURE (std::string (id));
        Pair pair (id);
        pair.compare (500);    // the first values of what is modulated differ
        CHECK (pair.compare (500) < 1.0e-4);

        for (const auto& [parameter, value] : parameters)
            pair.set (parameter, value);

        // The network's own nodes are bypassed by the message thread
        if (pair.name == "filter_delay")
            CHECK (orva::test::waitUntil ([&] { return ! pair.network.getNode ("left_only").isBypassed() && pair.network.getNode ("stereo").isBypassed(); }));

        pair.compare (500);
        pair.node.getNode (pair.name).reset();
        pair.network.getNode (pair.name).reset();
        CHECK (pair.compare (500) < 1.0e-3);
    }
}

TEST_CASE ("Width band-pass: the width pulls the filters apart")
{
    TestGraph graph ({ "meta.width_bandpass" });
    auto& compound = *graph.getNode ("width_bandpass").getAsHardcodedNode();

    const auto getFrequencies = [&] (double frequency, double width)
    {
        graph.set ("width_bandpass", "Frequency", frequency);
        graph.set ("width_bandpass", "Width", width);

        const auto find = [&compound] (const char* id)
        {
            auto* filter = dynamic_cast<filters::CoefficientProvider*> (compound.findNode (id));
            REQUIRE (filter != nullptr);
            return filter->getCoefficients();
        };

        return std::pair { find ("hp").coefficients[0], find ("lp").coefficients[0] };
    };

    const auto expect = [] (double low, double high, double q)
    {
        filters::FilterNodeBase<StateVariableFilterSubType, 1> hp, lp;
        hp.setMode (1.0);
        lp.setMode (0.0);
        hp.setFrequency (low);
        lp.setFrequency (high);
        hp.setQ (q);
        lp.setQ (q);
        return std::pair { hp.getCoefficients().coefficients[0], lp.getCoefficients().coefficients[0] };
    };

    for (const auto& [frequency, width, low, high, q] : { std::tuple { 20000.0, 0.0, 20.0, 20000.0, 1.0 }, { 10010.0, 0.5, 49.05, 1735.75, 2.5 }, { 20.0, 1.0, 20.0, 20.0, 4.0 } })
    {
        const auto actual = getFrequencies (frequency, width), expected = expect (low, high, q);
        CHECK (actual.first == doctest::Approx (expected.first).epsilon (0.001));
        CHECK (actual.second == doctest::Approx (expected.second).epsilon (0.001));
    }
}

TEST_CASE ("Filter delay: repeats in time with the host, and never without end")
{
    TestGraph graph ({ "meta.filter_delay" });
    auto sound = createConstant (2, 65536, 0.0f);
    sound.setSample (0, 0, 1.0f);
    sound.setSample (1, 0, 1.0f);

    for (int start = 0; start < sound.getNumSamples(); start += 512)
        graph.process (sound, ScriptNetwork::allVoices, start, 512);

    CHECK (sound.getMagnitude (0, 22000) == 0.0f);
    CHECK (sound.getMagnitude (22050, 200) > 0.05f);    // a quarter at 120 beats per minute
    CHECK (sound.getMagnitude (44101, 200) > 0.01f);

    for (const auto& [parameter, value] : { std::pair { "Time", 1.0 }, { "Feedback", 1.0 }, { "Width", 1.0 } })
        graph.set ("filter_delay", parameter, value);

    for (int i = 0; i < 2000; ++i)
    {
        auto block = createConstant (2, 512, i % 2 == 0 ? 1.0f : -1.0f);
        graph.process (block);
        REQUIRE (block.getMagnitude (0, 512) < 100.0f);
    }
}

TEST_CASE ("Filter delay: repeats as its knob says, whichever voice played when that was turned")
{
    TestGraph graph ({ "meta.filter_delay" }, true);

    for (const auto& [voice, time] : { std::pair (1, 4.0), { 0, 1.0 }, { 1, 4.0 } })
    {
        graph.set ("filter_delay", "Time", time);

        for (int i = 0; i < 4; ++i)
            graph.render (512, voice);
    }

    auto sound = createConstant (2, 16384, 0.0f);
    sound.setSample (0, 0, 1.0f);

    for (int start = 0; start < sound.getNumSamples(); start += 512)
        graph.process (sound, 1, start, 512);

    CHECK (sound.getMagnitude (0, 16384) == 0.0f);      // 1/16 would be there after 5512 samples
}

TEST_CASE ("Filter delay: where notes set its time, all hear the echoes of the last one")
{
    TestGraph graph ({ "core.midi", "meta.filter_delay" }, true);
    graph.set ("midi", "Mode", 1.0);
    graph.getNode ("filter_delay").getParameter ("Time")->addConnectionFrom ("midi");

    for (const auto& [voice, velocity] : { std::pair (0, 1), { 1, 127 } })
        graph.network->startVoice (voice, { OrvaEvent::Type::NoteOn, 60, velocity });

    for (int i = 0; i < 10; ++i)
        graph.render (512, i % 2);

    auto sound = createConstant (2, 512, 0.5f);
    graph.process (sound, 1);

    for (int i = 0; i < 40; ++i)
        CHECK (graph.render (512, i % 2).getMagnitude (0, 512) < 0.001f);
}

TEST_CASE ("Tremolo: at rest the level stays, and it pans as fast in blocks of any length")
{
    TestGraph graph ({ "meta.tremolo" });

    // From the first sample on
    auto sound = createConstant (2, 4096, 1.0f);
    graph.process (sound);

    for (int c = 0; c < 2; ++c)
        for (const auto i : { 0, 500, 4095 })
            CHECK (sound.getSample (c, i) == doctest::Approx (0.990126).epsilon (0.0001));

    for (const auto blockSize : { 512, 37, 3 })
    {
        graph.getNode ("tremolo").reset();
        graph.set ("tremolo", "Stereo Amount", 1.0);
        graph.set ("tremolo", "Frequency", 1.0);

        // How often the right one gets louder than the left
        auto numChanges = 0;
        auto wasRight = false;

        for (int start = 0; start < 10 * 44100; start += blockSize)
        {
            auto block = createConstant (2, blockSize, 1.0f);
            graph.process (block);
            const auto isRight = block.getSample (1, blockSize - 1) > block.getSample (0, blockSize - 1);
            numChanges += isRight && ! wasRight;
            wasRight = isRight;
        }

        CHECK (numChanges >= 119);
        CHECK (numChanges <= 121);
    }
}

TEST_CASE ("Tremolo: is heard in long blocks, too")
{
    TestGraph graph ({ "meta.tremolo" }, false, 2, 8192);
    graph.set ("tremolo", "Mono Amount", 1.0);

    auto sound = createConstant (2, 65536, 1.0f);
    graph.process (sound);
    CHECK (sound.findMinMax (0, 32768, 32768).getStart() < 0.3f);
    CHECK (sound.findMinMax (0, 32768, 32768).getEnd() > 1.5f);
}
