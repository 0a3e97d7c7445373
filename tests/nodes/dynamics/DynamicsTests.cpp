#include "nodes/dynamics/DynamicsWrapper.h"
#include "nodes/dynamics/EnvelopeFollowerNode.h"
#include "tests/nodes/Alone.h"
#include "tests/nodes/TestGraph.h"

using namespace scriptnode;
using namespace scriptnode::test;

TEST_CASE ("Dynamics: both channels get less, and the targets hear how much")
{
    auto reduction = 1.0;

    Alone<dynamics::dynamics_wrapper<chunkware_simple::SimpleComp>> compressor;
    compressor->setThreshold (-20.0);
    compressor->setRatio (4.0);

    auto input = createConstant (3, 44100, 0.1f);
    input.setSample (0, 0, 0.1f);
    juce::FloatVectorOperations::fill (input.getWritePointer (1), 1.0f, 44100);

    // 20 dB too much at 4:1 are 15 dB less
    const auto sound = compressor.process (input);
    CHECK (sound.getSample (1, 44099) == doctest::Approx (0.17783).epsilon (0.001));
    CHECK (sound.getSample (0, 44099) == doctest::Approx (0.017783).epsilon (0.001));
    CHECK (sound.getSample (2, 44099) == 0.1f);
    CHECK (compressor->checkModulationValue (reduction));
    CHECK (reduction == doctest::Approx (1.0 - 0.17783).epsilon (0.001));

    Alone<dynamics::dynamics_wrapper<chunkware_simple::SimpleGate>> gate;
    gate->setThreshold (-20.0);
    CHECK (gate.process (createConstant (1, 44100, 0.05f)).getSample (0, 44099) < 1.0e-4f);
    CHECK (gate.process (createConstant (1, 44100, 0.2f)).getSample (0, 44099) == doctest::Approx (0.2));
}

TEST_CASE ("Envelope follower: the loudest channel, 99 % within its time")
{
    Alone<dynamics::envelope_follower> follower;
    follower->setAttack (20.0);
    follower->setRelease (0.0);

    auto input = createConstant (2, 883, 0.5f);
    juce::FloatVectorOperations::fill (input.getWritePointer (1), -0.8f, 882);
    input.setSample (1, 882, 0.25f);

    const auto sound = follower.process (input);
    CHECK (sound.getSample (0, 881) == doctest::Approx (0.792));
    CHECK (sound.getSample (1, 882) == 0.5f);
}

TEST_CASE ("Dynamics: a note sounds the same beside another one")
{
    for (const auto* node : { "gate", "comp", "envelope_follower" })
    {
        CAPTURE (std::string (node));

        const auto play = [node] (bool isChord)
        {
            TestGraph graph ({ juce::String ("dynamics.") + node }, true);
            graph.network->startVoice (0, { OrvaEvent::Type::NoteOn, 60, 100 });

            for (const auto& [parameter, value] : { std::pair { "Threshhold", -20.0 }, { "Ratio", 8.0 } })
                if (const auto found = graph.getNode (node).getParameter (parameter))
                    found->setValueAndStoreAsync (value);

            for (int i = 0; i < 100; ++i)
            {
                auto sound = createConstant (2, 512, 0.5f), other = createConstant (2, 512, 0.01f);
                graph.process (sound, 0);

                if (i == 98)
                    return sound.getSample (0, 0);

                if (isChord && i == 50)
                    graph.network->startVoice (1, { OrvaEvent::Type::NoteOn, 64, 100 });

                if (isChord && i >= 50)
                    graph.process (other, 1);
            }

            return 0.0f;
        };

        CHECK (play (true) == play (false));
    }
}

TEST_CASE ("Limiter: switched on, alone or with its chain, it leaves no gap while its own sound is on the way")
{
    for (const auto* switched : { "limiter", "graph" })
    {
        CAPTURE (std::string (switched));
        TestGraph graph ({ "dynamics.limiter" });
        auto lowest = 1.0f;

        for (int i = 0; i < 60; ++i)
        {
            if (i == 10 || i == 30)
            {
                const NetworkEdit edit (graph.network->getLink());
                juce::ValueTree (graph.getNode (switched).getValueTree()).setProperty (PropertyIds::Bypassed, i == 10, nullptr);
            }

            auto sound = createConstant (2, 512, 0.5f);
            graph.process (sound);
            lowest = i >= 10 ? std::min (lowest, sound.findMinMax (0, 0, 512).getStart()) : lowest;
        }

        CHECK (lowest == doctest::Approx (0.5));
    }
}

TEST_CASE ("Limiter: a chain doesn't wait for one that is off")
{
    TestGraph graph ({ "math.mul", "dynamics.limiter" });
    graph.set ("mul", "Value", 0.0);

    const auto render = [&graph] (const char* node, bool isBypassed)
    {
        {
            const NetworkEdit edit (graph.network->getLink());
            juce::ValueTree (graph.getNode (node).getValueTree()).setProperty (PropertyIds::Bypassed, isBypassed, nullptr);
        }

        auto sound = createConstant (2, 2048, 0.5f);

        for (int start = 0; start < 2048; start += 512)
            graph.process (sound, ScriptNetwork::allVoices, start, 512);

        return sound.getSample (0, 2047);
    };

    render ("limiter", true);
    CHECK (render ("graph", true) == 0.5f);
    CHECK (render ("graph", false) == 0.0f);
}
