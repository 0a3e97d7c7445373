#pragma once

#include "core/midi/MidiProcessorChain.h"
#include "modules/Modules.h"
#include "modules/midi/MidiPlayer.h"
#include "tests/core/EventRecorder.h"
#include "tests/support/HeadlessInstance.h"

#include <mutex>

namespace orva::test
{

/** A MIDI player, and what comes out of it. */
struct PlayerInstance : HeadlessInstance
{
    PlayerInstance()
    {
        static std::once_flag once;
        std::call_once (once, [] { registerModules(); });
        root = &setRoot (std::make_unique<ModulatorSynthChain> (this, "Root", 16));
        player = dynamic_cast<MidiPlayer*> (add (root->getMidiProcessorChain().getFactoryType()->createProcessorByType ("MidiPlayer", "Player")));
        heard = dynamic_cast<EventRecorder*> (add (std::make_unique<EventRecorder> (this)));
        heard->events.reserve (100000);
        prepareForPlayback (48000.0, 512);
    }

    Processor* add (std::unique_ptr<Processor> module)
    {
        auto* result = module.get();
        root->getMidiProcessorChain().getHandler()->add (std::move (module), nullptr);
        return result;
    }

    /** A sequence of so many bars in 4/4 whose track holds notes of a sixteenth: (number, tick). */
    OrvaMidiSequence::Ptr addSequence (double numBars, const std::vector<std::pair<int, double>>& notes)
    {
        juce::MidiMessageSequence track;

        for (auto& [number, tick] : notes)
        {
            track.addEvent (juce::MidiMessage::noteOn (1, number, juce::uint8 (100)).withTimeStamp (tick));
            track.addEvent (juce::MidiMessage::noteOff (1, number).withTimeStamp (tick + 240.0));
        }

        juce::MidiFile file;
        file.setTicksPerQuarterNote (960);
        file.addTrack (track);

        OrvaMidiSequence::Ptr sequence = new OrvaMidiSequence();
        sequence->loadFrom (file);
        auto signature = sequence->getTimeSignature();
        signature.numBars = numBars;
        sequence->setTimeSignature (signature);
        player->addSequence (sequence, true);
        return sequence;
    }

    /** Renders at 48 kHz and writes down the time of each event in samples. */
    void play (juce::int64 numSamples, std::function<int()> getBlockSize = [] { return 512; }, const juce::MidiBuffer& input = {})
    {
        auto midi = input;

        for (const auto end = time + numSamples; time < end; midi.clear())
        {
            const auto blockSize = static_cast<int> (juce::jmin (end - time, static_cast<juce::int64> (getBlockSize())));
            juce::AudioBuffer<float> audio (2, blockSize);
            const auto numBefore = heard->events.size();
            renderBlock (audio, midi);

            for (auto i = numBefore; i < heard->events.size(); ++i)
                times.push_back (rendered + heard->events[i].getTimeStamp());

            time += blockSize;
            rendered = juce::roundToInt (getUptime() * 48000.0);
        }
    }

    ModulatorSynthChain* root = nullptr;
    MidiPlayer* player = nullptr;
    EventRecorder* heard = nullptr;
    std::vector<juce::int64> times;
    juce::int64 time = 0, rendered = 0;
};

} // namespace orva::test
