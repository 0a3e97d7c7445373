#include "nodes/analyse/Analyser.h"
#include "tests/nodes/Alone.h"

using namespace scriptnode;
using namespace scriptnode::test;

TEST_CASE ("Analyser: of a chord, the note that began last is shown, and after its end another one")
{
    Alone<analyse::analyse_base<analyse::Oscilloscope>> scope;
    NetworkThreads threads { true };
    scope->prepare ({ 2, 512, 44100.0, &threads.voiceIndex });
    scope->getRingBuffer().setSize (2048);

    const auto play = [&] (int numBlocks, std::initializer_list<int> voices)
    {
        for (int i = 0; i < numBlocks; ++i)
            for (const auto voice : voices)
            {
                const ScopedVoice playing (threads, voice);
                scope.process (createConstant (2, 512, static_cast<float> (voice)));
            }

        Sound shown;
        scope->getRingBuffer().read (shown);
        return shown.findMinMax (0, 0, 2048);
    };

    for (const auto voice : { 1, 2 })
    {
        const ScopedVoice starting (threads, voice);
        scope->reset();
    }

    CHECK (play (8, { 1, 2, 3 }) == juce::Range (2.0f, 2.0f));
    CHECK (play (100, { 1 }) == juce::Range (1.0f, 1.0f));
}
