#include "nodes/algorithm/WrapperNode.h"
#include "nodes/analyse/Analyser.h"
#include "tests/nodes/TestGraph.h"

using namespace scriptnode;
using scriptnode::test::TestGraph;

TEST_CASE ("Displays show the note of a chord that began last, and after its end another one")
{
    TestGraph graph ({ "core.peak", "analyse.oscilloscope" }, true);
    auto& peak = *graph.getNode ("peak").asModulationSource();
    auto& scope = dynamic_cast<analyse::analyse_base<analyse::Oscilloscope>&> (dynamic_cast<WrapperNode&> (graph.getNode ("oscilloscope")).getAlgorithm());
    scope.getRingBuffer().setSize (2048);
    peak.getHistory();

    /** Each voice sounds as loud as its number. */
    const auto play = [&] (std::initializer_list<int> voices)
    {
        for (int i = 0; i < 100; ++i)
            for (const auto voice : voices)
            {
                TestGraph::Sound sound (2, 512);

                for (int c = 0; c < 2; ++c)
                    juce::FloatVectorOperations::fill (sound.getWritePointer (c), 0.1f * static_cast<float> (voice), 512);

                graph.process (sound, voice);
            }

        TestGraph::Sound shown;
        scope.getRingBuffer().read (shown);
        std::vector<float> plot (ModulationHistory::size);
        peak.getHistory()->read (plot);
        return std::array { shown.findMinMax (0, 0, 2048), juce::FloatVectorOperations::findMinAndMax (plot.data() + plot.size() - 10, 10) };
    };

    const auto expect = [] (float level) { return std::array { juce::Range (level, level), juce::Range (level, level) }; };

    for (const auto voice : { 1, 2 })
        graph.network->startVoice (voice, { OrvaEvent::Type::NoteOn, 60, 100 });

    CHECK (play ({ 1, 2, 3 }) == expect (0.2f));
    CHECK (play ({ 1 }) == expect (0.1f));
}
