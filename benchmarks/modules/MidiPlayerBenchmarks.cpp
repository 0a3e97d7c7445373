#include "benchmarks/support/Limits.h"
#include "core/midi/MidiProcessorChain.h"
#include "core/synth/ModulatorSynthChain.h"
#include "modules/midi/MidiPlayer.h"
#include "tests/support/HeadlessInstance.h"

using namespace orva;

/** Blocks of a player that loops over a track with that many events, four in each beat. */
static void playSequence (benchmark::State& state)
{
    test::HeadlessInstance instance;
    auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 8));
    MidiPlayer player (&instance, "Player");
    player.setOwnerSynth (&root);
    player.prepareToPlay (48000.0, 512);

    juce::MidiMessageSequence track;

    for (int i = 0; i < static_cast<int> (state.range (0)) / 2; ++i)
    {
        track.addEvent (juce::MidiMessage::noteOn (1, 30 + i % 60, juce::uint8 (100)).withTimeStamp (480 * i));
        track.addEvent (juce::MidiMessage::noteOff (1, 30 + i % 60).withTimeStamp (480 * i + 240));
    }

    juce::MidiFile file;
    file.setTicksPerQuarterNote (OrvaMidiSequence::ticksPerQuarter);
    file.addTrack (track);

    OrvaMidiSequence::Ptr sequence = new OrvaMidiSequence();
    sequence->loadFrom (file);
    player.addSequence (sequence, true);
    player.play (0);
    OrvaEventBuffer events;

    for (auto _ : state)
    {
        events.clear();
        player.processWholeBuffer (events, 512);
        benchmark::DoNotOptimize (events);
    }
}
BENCHMARK (playSequence)->Arg (100)->Arg (100000);

static const bench::Comparison lengthOfSequence ("playSequence/100000", "playSequence/100", 1.1);
