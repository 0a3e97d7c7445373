#include "nodes/NodeFactories.h"
#include "nodes/containers/NodeContainer.h"
#include "tests/nodes/TestGraph.h"
#include "tests/nodes/network/LockWatch.h"
#include "tests/support/Messages.h"
#include "tests/support/player/RunLength.h"

using namespace scriptnode;
using scriptnode::test::LockWatch;
using scriptnode::test::TestGraph;

namespace
{
    constexpr int blockSize = 64, numVoices = 6;
    constexpr auto blockLength = blockSize / TestGraph::sampleRate;

    /** Two halves beside each other: a ramp on channels 1 and 2, which nobody touches, and the chain "random" on the others. */
    juce::ValueTree createTwoHalves()
    {
        auto tree = TestGraph::createTree ({ "container.chain", "container.split" }, 4, "container.multi");
        auto witness = tree.getChild (0).getChild (0).getChild (0), random = tree.getChild (0).getChild (0).getChild (1);

        for (auto* half : { &witness, &random })
        {
            half->setProperty (PropertyIds::NumChannels, 2, nullptr);
            half->setProperty (PropertyIds::LockNumChannels, true, nullptr);
        }

        random.setProperty (PropertyIds::ID, "random", nullptr);
        witness.getOrCreateChildWithName (PropertyIds::Nodes, nullptr).appendChild (TestGraph::createNode ("core.ramp", "witness"), nullptr);
        return tree;
    }

    /** Changes a graph as a script might that has lost its mind. */
    class RandomEditor
    {
    public:
        RandomEditor (DspNetwork& n, juce::int64 seed) : network (n), random (seed)
        {
            for (const auto* factory : getNodeFactories())
                for (auto& item : factory->getItems())
                    paths.add (factory->getId() + "." + item.id);
        }

        void edit()
        {
            const auto node = pickNode(), other = pickNode();

            if (node == nullptr || other == nullptr)
                return;

            switch (random.nextInt (12))
            {
                case 0: case 1:     node->setParent ("random", random.nextInt (4) - 1); break;
                case 2:             node->setParent (other.get(), 0); break;
                case 3:             node->setParent ({}, 0); break;
                case 4:             node->setBypassed (random.nextBool()); break;
                case 5:             pickParameter (*node, [&] (auto& p) { p.addConnectionFrom ("n" + juce::String (random.nextInt (40))); }); break;
                case 6:             pickParameter (*node, [&] (auto& p) { p.setValueAndStoreAsync (random.nextDouble() * 2.0); }); break;
                case 7:             changeOperation (*node); break;
                case 8:             node->setNodeProperty ("UseMidi", random.nextBool()); break;
                case 9:             wrap (*node); break;
                case 10:            rename (*node); break;
                case 11:            if (auto* container = node->asContainer()) container->writeAtIndex (random.nextInt (3), random.nextBool() ? juce::var (other.get()) : juce::var()); break;
            }
        }

    private:
        /** From a fixed set of ids, which are made as they are needed. */
        NodeBase::Ptr pickNode()
        {
            const auto id = "n" + juce::String (random.nextInt (40));
            NodeBase::Ptr node;
            NetworkEdit::run (network.getLink(), [&] (DspNetwork& n) { node = n.create (paths[random.nextInt (paths.size())], id); });
            return node;
        }

        template <typename Function>
        void pickParameter (NodeBase& node, Function&& function)
        {
            NodeParameter::Ptr parameter;

            {
                const NetworkEdit edit (network.getLink());

                if (const auto& parameters = node.getParameters(); ! parameters.empty())
                    parameter = parameters[static_cast<size_t> (random.nextInt (static_cast<int> (parameters.size())))];
            }

            if (parameter != nullptr)
                function (*parameter);
        }

        void changeOperation (NodeBase& node)
        {
            const NetworkEdit edit (network.getLink());

            if (auto connection = node.getValueTree().getChildWithName (PropertyIds::ModulationTargets).getChild (0); connection.isValid())
                connection.setProperty (PropertyIds::OpType, juce::StringArray { "SetValue", "Multiply", "Add" }[random.nextInt (3)], nullptr);
        }

        void wrap (NodeBase& node)
        {
            NetworkEdit::run (network.getLink(), [&] (DspNetwork& n)
            {
                const auto container = n.create (random.nextBool() ? "container.chain" : "container.fix32_block", "w" + juce::String (random.nextInt (10)));

                if (const auto parent = node.getValueTree().getParent(); parent.isValid() && container != nullptr)
                {
                    container->moveTo (parent, parent.indexOf (node.getValueTree()));
                    node.setParent (container.get(), -1);
                }
            });
        }

        void rename (NodeBase& node)
        {
            const NetworkEdit edit (network.getLink());
            juce::ValueTree (node.getValueTree()).setProperty (PropertyIds::ID, "n" + juce::String (random.nextInt (40)), nullptr);
        }

        DspNetwork& network;
        juce::Random random;
        juce::StringArray paths;
    };

    /** Plays notes and follows the witness: each voice has a ramp of its own, whose period is a second. */
    void play (TestGraph& graph, const std::atomic<bool>& isDone, std::atomic<int>& numJumps, std::atomic<int>& numBlocks)
    {
        LockWatch::ignoreThisThread();
        juce::Random random (1);
        std::array<float, numVoices> last {};
        OrvaEventBuffer events;
        events.addEvent ({ OrvaEvent::Type::Controller, 1, 64 });

        for (int voice = 0; voice < numVoices; ++voice)
            graph.network->startVoice (voice, { OrvaEvent::Type::NoteOn, 60, 100 });

        for (; ! isDone; ++numBlocks)
        {
            const KillStateHandler::ScopedAudioThread audioThread (graph.instance.getKillStateHandler());

            for (int voice = 0; voice < numVoices; ++voice)
            {
                auto& previous = last[static_cast<size_t> (voice)];

                if (random.nextInt (1000) == 0)
                {
                    graph.network->startVoice (voice, { OrvaEvent::Type::NoteOn, 40 + random.nextInt (40), 100 });
                    previous = 0.0f;
                }

                juce::AudioBuffer<float> sound (4, blockSize);
                sound.clear();
                graph.network->process ({ sound.getArrayOfWritePointers(), 4, blockSize, voice, &events });

                const auto now = sound.getSample (0, blockSize - 1);
                const auto step = now - previous;

                if (previous > 0.0f && step > 0.0f && std::abs (step - blockLength) > 1.0e-5)
                    ++numJumps;

                previous = now;
            }

            if (numBlocks % 16 == 0)
                juce::Thread::sleep (1);
        }
    }
}

TEST_CASE ("A graph is edited at random while its notes sound")
{
    const auto seed = orva::test::randomTestSeed();
    CAPTURE (seed);

    TestGraph graph (createTwoHalves(), true, 4, blockSize);
    graph.set ("witness", "PeriodTime", 1000.0);
    orva::test::pumpMessages (50);
    REQUIRE (graph.getNode ("witness").getSpecs().numChannels == 2);

    std::atomic<bool> isDone { false };
    std::atomic<int> numJumps { 0 }, numBlocks { 0 }, numEdits { 0 };
    const LockWatch lockWatch (graph.network->getLink().networkLock);

    std::thread audio ([&] { play (graph, isDone, numJumps, numBlocks); });
    std::thread scripts ([&]
    {
        for (RandomEditor editor (*graph.network, seed); ! isDone; ++numEdits)
            editor.edit();
    });

    // The host saves, and the message thread delivers what the others have asked for.
    for (const auto end = juce::Time::getMillisecondCounter() + static_cast<juce::uint32> (orva::test::randomTestSeconds() * 1000.0); juce::Time::getMillisecondCounter() < end;)
    {
        orva::test::pumpMessages (20);
        CHECK (graph.network->copyTree().getNumChildren() == 1);
    }

    isDone = true;
    scripts.join();
    audio.join();

    const auto& nodes = graph.network->getNodes();
    const auto numPlaying = std::count_if (nodes.begin(), nodes.end(), [&] (auto& node) { return graph.network->isInGraph (*node); });

    CHECK (numJumps == 0);
    CHECK (numBlocks > 50);
    CHECK (numEdits > 50);
    CHECK (lockWatch.getComplaint() == "");
    MESSAGE (numEdits.load() << " edits, " << numBlocks.load() << " blocks, " << numPlaying << " of " << nodes.size() << " nodes in the graph");

    // Whatever is left of it can be saved and comes back.
    const auto saved = graph.network->copyTree();
    TestGraph restored (saved.createCopy(), true, 4, blockSize);
    CHECK (restored.network->copyTree().toXmlString() == saved.toXmlString());
}
