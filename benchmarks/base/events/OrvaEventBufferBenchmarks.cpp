/*
 * Compares OrvaEventBuffer with juce::MidiBuffer at taking in 64 notes whose time stamps are out
 * of order. Both loops clear the buffer and insert the same sequence from timeStampOf().
 */
#include "base/events/OrvaEventBuffer.h"
#include "benchmarks/support/Limits.h"

#include <juce_audio_basics/juce_audio_basics.h>

using namespace orva;
using namespace orva::bench;

namespace
{
constexpr int numEvents = 64;

/** Notes as scripts and arpeggiators make them: not in the order of time. */
int timeStampOf (int index)
{
    // The stamps climb by 37 and wrap at 512: index 13 gives 481, index 14 gives 518 % 512 = 6. No
    // two of the 64 are equal, as 37 and 512 share no factor.
    return (index * 37) % 512;
}

void sortIntoEventBuffer (benchmark::State& state)
{
    OrvaEventBuffer buffer;

    for (auto _ : state)
    {
        buffer.clear();

        for (int i = 0; i < numEvents; ++i)
        {
            OrvaEvent event (OrvaEvent::Type::NoteOn, 60, 100);
            event.setTimeStamp (timeStampOf (i));
            buffer.addEvent (event);
        }

        benchmark::DoNotOptimize (buffer.begin());
    }

    atMost (state, cpuTime, 5.0e-6);
}

void sortIntoMidiBuffer (benchmark::State& state)
{
    juce::MidiBuffer buffer;
    // Reserves the memory up front, so that the timed insertions need not allocate.
    buffer.ensureSize (4096);

    for (auto _ : state)
    {
        buffer.clear();

        for (int i = 0; i < numEvents; ++i)
            buffer.addEvent (juce::MidiMessage::noteOn (1, 60, juce::uint8 (100)), timeStampOf (i));

        benchmark::DoNotOptimize (buffer.data.begin());
    }
}

BENCHMARK (sortIntoEventBuffer);
BENCHMARK (sortIntoMidiBuffer);
const Comparison buffers ("sortIntoEventBuffer", "sortIntoMidiBuffer", 1.0);
}
