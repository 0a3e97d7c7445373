#include <doctest/doctest.h>
#include "core/effects/EffectProcessorChain.h"
#include "core/macros/MacroManager.h"
#include "core/midi/MidiProcessorChain.h"
#include "core/threads/SuspendHelpers.h"
#include "core/tree/ProcessorIterator.h"
#include "modules/modulators/ControlModulator.h"
#include "tests/modules/synths/TestSynths.h"
#include "tests/support/AddModule.h"
#include "tests/support/Audio.h"
#include "tests/support/Messages.h"
#include "tests/support/RandomTest.h"
#include "tests/support/RealtimeGuard.h"

using namespace orva;
using test::addModule;

namespace
{

constexpr double sampleRate = 48000.0;
constexpr int largestBlock = 512;

/** An instance with a container that holds two sine synthesisers, and a third one in the root. */
class TestInstrument : public test::PlayedInstrument
{
public:
    TestInstrument()
    {
        auto& container = *add ("SynthChain", "Container", root);
        add ("SineSynth", "Sine 1", container);
        add ("SineSynth", "Sine 2", container)->setAttribute (SineSynth::OctaveTranspose, 1.0f, juce::dontSendNotification);
        add ("SineSynth", "Sine 3", root)->setAttribute (ModulatorSynth::Balance, -0.5f, juce::dontSendNotification);
    }

    Processor* add (const juce::Identifier& type, const juce::String& id, Processor& parent)
    {
        auto& chain = dynamic_cast<Chain&> (parent);
        return &addModule (chain, type, id);
    }

    int numOutputs() const override                                                 { return 2; }
    void prepare (double rate, int blockSize) override                              { instance.prepareForPlayback (rate, blockSize); }
    void process (juce::AudioBuffer<float>& audio, juce::MidiBuffer& midi) override { instance.renderBlock (audio, midi); }

    /** Plays the messages, cut into blocks of the lengths that the function gives. */
    juce::AudioBuffer<float> play (const juce::MidiBuffer& midi, int numSamples, const std::function<int()>& nextBlockSize)
    {
        juce::AudioBuffer<float> recording (2, numSamples);

        for (int start = 0; start < numSamples;)
        {
            const auto length = juce::jmin (nextBlockSize(), numSamples - start);
            juce::AudioBuffer<float> block (recording.getArrayOfWritePointers(), 2, start, length);
            juce::MidiBuffer blockMidi;
            blockMidi.addEvents (midi, start, length, -start);

            process (block, blockMidi);
            start += length;
        }

        return recording;
    }

    test::InstanceWithModules instance;
    ModulatorSynthChain& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 64));
};

/** Chords whose notes start and end at multiples of that many samples. */
juce::MidiBuffer createChords (int raster, int numSamples)
{
    juce::MidiBuffer midi;
    juce::Random random (5);

    for (int start = 0; start < numSamples / 2; start += 4001)
    {
        for (const auto note : { 45, 52, 57, 61 })
        {
            const auto on = (start + random.nextInt (900)) / raster * raster;
            midi.addEvent (juce::MidiMessage::noteOn (1, note + start / 4001, 0.8f), on);
            midi.addEvent (juce::MidiMessage::noteOff (1, note + start / 4001), on + (2000 + random.nextInt (9000)) / raster * raster);
        }
    }

    return midi;
}

} // namespace

TEST_CASE ("Notes on the raster sound the same at every block size")
{
    constexpr int length = 48000;
    const auto midi = createChords (8, length);
    std::unique_ptr<juce::AudioBuffer<float>> expected;
    juce::Random random (1);

    for (const auto blockSize : { 512, 100, 64, 7, 1, 0 })
    {
        TestInstrument instrument;
        instrument.prepare (sampleRate, largestBlock);
        const auto audio = instrument.play (midi, length, [&] { return blockSize > 0 ? blockSize : 1 + random.nextInt (largestBlock); });

        if (expected == nullptr)
            expected = std::make_unique<juce::AudioBuffer<float>> (audio);

        CAPTURE (blockSize);
        CHECK (audio.getMagnitude (0, length) > 0.1f);
        test::checkSameAudio (audio, *expected, -60.0);
    }
}

TEST_CASE ("A note between two raster points starts within 8 samples")
{
    for (const auto blockSize : { 512, 100, 7, 1 })
    {
        for (int start = 1000; start < 1008; ++start)
        {
            TestInstrument instrument;
            instrument.prepare (sampleRate, largestBlock);
            juce::MidiBuffer midi;
            midi.addEvent (juce::MidiMessage::noteOn (1, 69, 1.0f), start);
            const auto audio = instrument.play (midi, 2048, [=] { return blockSize; });

            int first = 0;

            while (first < 2047 && audio.getSample (0, first) == 0.0f)
                ++first;

            // A sine begins at 0, so its second sample is the first to be heard.
            CAPTURE (blockSize);
            CAPTURE (start);
            CHECK (std::abs (first - 1 - start) < 8);
        }
    }
}

TEST_CASE ("A whole tree survives saving and loading")
{
    TestInstrument instrument;
    auto& root = instrument.root;
    root.getMacroControlData (1)->addParameter (root.getChildProcessor (4), ModulatorSynth::Gain, "Gain", { 0.0, 1.0 });
    root.setMacroControl (1, 127.0f, juce::dontSendNotification);

    auto& automation = instrument.instance.getMacroManager().getMidiControlAutomationHandler();
    automation.setPendingLearn (&root, ModulatorSynth::Gain, { 0.0, 1.0 }, -1);
    automation.assignPendingLearn (7);
    const auto saved = root.exportAsValueTree();

    CHECK (saved.getChildWithName ("MidiAutomation").getNumChildren() == 1);
    CHECK (saved.getChildWithName ("MPEData").isValid());
    CHECK_FALSE (root.getChildProcessor (4)->exportAsValueTree().hasProperty ("packageName"));

    TestInstrument other;
    other.add ("SineSynth", "Too much", other.root);
    other.root.restoreFromValueTree (saved);
    other.root.loadMacrosFromValueTree (saved);
    CHECK (other.root.exportAsValueTree().toXmlString() == saved.toXmlString());
}

TEST_CASE ("Walking the tree lists its synthesisers with their depth")
{
    TestInstrument instrument;
    juce::StringArray found;

    for (Processor::Iterator<ModulatorSynth> i (&instrument.root); auto* synth = i.getNextProcessor();)
        found.add (synth->getId() + "@" + juce::String (i.getHierarchyForCurrentProcessor()));

    CHECK (found.joinIntoString (", ") == "Root@0, Container@1, Sine 1@2, Sine 2@2, Sine 3@1");
}

TEST_CASE ("Only the enabled channels play, and a held note of another one ends")
{
    TestInstrument instrument;
    instrument.prepare (sampleRate, largestBlock);
    const auto sendNote = [&] (int channel)
    {
        juce::MidiBuffer midi;
        midi.addEvent (juce::MidiMessage::noteOn (channel, 60, 1.0f), 0);
        instrument.play (midi, 512, [] { return 512; });
        return instrument.root.countActiveVoices();
    };

    CHECK (sendNote (1) == 3);

    instrument.root.setChannelFilter (1 << 3);
    instrument.play ({}, 48000, [] { return 512; });
    CHECK (instrument.root.countActiveVoices() == 0);
    CHECK (sendNote (1) == 0);
    CHECK (sendNote (3) == 3);
}

TEST_CASE ("A pedal that comes up while its channel is off doesn't hold later notes")
{
    TestInstrument instrument;
    instrument.prepare (sampleRate, largestBlock);
    const auto send = [&] (std::initializer_list<juce::MidiMessage> messages)
    {
        juce::MidiBuffer midi;

        for (const auto& message : messages)
            midi.addEvent (message, 0);

        instrument.play (midi, 48000, [] { return 512; });
    };

    send ({ juce::MidiMessage::controllerEvent (1, 64, 127) });
    instrument.root.setChannelFilter (1 << 3);
    send ({ juce::MidiMessage::controllerEvent (1, 64, 0) });
    instrument.root.setChannelFilter (1);
    send ({ juce::MidiMessage::noteOn (1, 60, 1.0f), juce::MidiMessage::noteOff (1, 60) });
    CHECK (instrument.root.countActiveVoices() == 0);
}

TEST_CASE ("What moves a whole container follows controllers, the wheel and aftertouch")
{
    const std::pair<float, juce::MidiMessage> gestures[]
    {
        { 1.0f, juce::MidiMessage::controllerEvent (1, 1, 127) },
        { ControlModulator::PitchWheel, juce::MidiMessage::pitchWheel (1, 16383) },
        { ControlModulator::Aftertouch, juce::MidiMessage::channelPressureChange (1, 127) },
        { ControlModulator::Aftertouch, juce::MidiMessage::aftertouchChange (1, 60, 127) }
    };

    for (const auto& [number, message] : gestures)
    {
        CAPTURE (message.getDescription().toStdString());
        TestInstrument instrument;
        addModule (*instrument.root.getGainChain(), "MidiController", "Swell").setAttribute (ControlModulator::ControllerNumber, number, juce::dontSendNotification);
        instrument.prepare (sampleRate, largestBlock);

        juce::MidiBuffer midi;
        midi.addEvent (juce::MidiMessage::noteOn (1, 60, 1.0f), 0);
        midi.addEvent (message, 24000);
        const auto audio = instrument.play (midi, 48000, [] { return largestBlock; });
        CHECK (audio.getMagnitude (0, 20000) < 0.01f);
        CHECK (audio.getMagnitude (36000, 12000) > 0.1f);
    }
}

TEST_CASE ("Rendering neither allocates nor waits")
{
    TestInstrument instrument;
    instrument.prepare (sampleRate, largestBlock);
    instrument.instance.getMacroManager().getMidiControlAutomationHandler().setPendingLearn (&instrument.root, ModulatorSynth::Gain, { 0.5, 1.0 }, -1);

    juce::AudioBuffer<float> audio (2, largestBlock);
    juce::MidiBuffer midi;
    midi.ensureSize (4096);
    juce::Random random (3);

    for (int block = 0; block < 500; ++block)
    {
        for (int i = 0; i < 8; ++i)
        {
            const auto note = random.nextInt (128), time = random.nextInt (largestBlock);
            midi.addEvent (random.nextBool() ? juce::MidiMessage::noteOn (1, note, 0.5f) : juce::MidiMessage::noteOff (1, note), time);
        }

        if (block % 10 == 0)
            midi.addEvent (juce::MidiMessage::controllerEvent (1, block % 20 == 0 ? 64 : 7, random.nextInt (128)), 0);

        test::RealtimeGuard guard ("a block of the module tree");
        instrument.process (audio, midi);
    }
}

TEST_CASE ("A pedal that comes up while the instrument is silent lets go")
{
    for (const auto numSilentBlocks : { 1, 50 })
    {
        TestInstrument instrument;
        instrument.prepare (sampleRate, largestBlock);
        const auto play = [&] (std::initializer_list<juce::MidiMessage> messages, int numBlocks)
        {
            juce::MidiBuffer midi;

            for (const auto& message : messages)
                midi.addEvent (message, 0);

            instrument.play (midi, numBlocks * largestBlock, [] { return largestBlock; });
        };

        play ({ juce::MidiMessage::controllerEvent (1, 64, 127), juce::MidiMessage::noteOn (1, 60, 1.0f) }, 1);

        {
            const SuspendHelpers::ScopedTicket silence (&instrument.instance);
            play ({}, numSilentBlocks);
            play ({ juce::MidiMessage::controllerEvent (1, 64, 0) }, 50);
        }

        play ({}, 2);
        play ({ juce::MidiMessage::noteOn (1, 62, 1.0f) }, 2);
        CHECK (instrument.root.countActiveVoices() == 3);
        play ({ juce::MidiMessage::noteOff (1, 62) }, 100);
        CHECK (instrument.root.countActiveVoices() == 0);
    }
}

TEST_CASE ("A wheel that is moved while the voices fade out, and a key that is released, are so afterwards")
{
    TestInstrument instrument;
    auto* envelope = instrument.add ("AHDSR", "Mono", *Processor::findProcessorWithId (&instrument.root, "Sine 3")->getChildProcessor (ModulatorSynth::GainModulation));
    auto* wheel = dynamic_cast<ControlModulator*> (instrument.add ("MidiController", "Wheel", *instrument.root.getGainChain()));
    REQUIRE (wheel != nullptr);
    envelope->setAttribute (EnvelopeModulator::Monophonic, 1.0f, juce::dontSendNotification);
    instrument.prepare (sampleRate, largestBlock);

    const auto play = [&] (std::initializer_list<juce::MidiMessage> messages, int numBlocks)
    {
        juce::MidiBuffer midi;

        for (const auto& message : messages)
            midi.addEvent (message, 0);

        return instrument.play (midi, numBlocks * largestBlock, [] { return largestBlock; }).getMagnitude (0, (numBlocks - 1) * largestBlock, largestBlock);
    };

    CHECK (play ({ juce::MidiMessage::controllerEvent (1, 1, 127), juce::MidiMessage::noteOn (1, 60, 1.0f) }, 100) > 0.1f);

    {
        const SuspendHelpers::ScopedTicket silence (&instrument.instance);
        play ({ juce::MidiMessage::controllerEvent (1, 1, 0), juce::MidiMessage::noteOff (1, 60) }, 1);
        play ({}, 50);
    }

    CHECK (dynamic_cast<EnvelopeModulator*> (envelope)->getNumHeldKeys() == 0);
    CHECK (play ({ juce::MidiMessage::noteOn (1, 60, 1.0f) }, 100) == 0.0f);

    {
        const SuspendHelpers::ScopedTicket silence (&instrument.instance);
        play ({}, 50);
        play ({ juce::MidiMessage::controllerEvent (1, 1, 127) }, 1);
    }

    CHECK (play ({ juce::MidiMessage::noteOn (1, 60, 1.0f) }, 100) > 0.1f);
}

TEST_CASE ("Notes that come with an all-notes-off are played, and a pedal goes on holding")
{
    TestInstrument instrument;
    instrument.prepare (sampleRate, largestBlock);
    juce::MidiBuffer midi;
    midi.addEvent (juce::MidiMessage::controllerEvent (1, 64, 127), 0);
    midi.addEvent (juce::MidiMessage::noteOn (1, 60, 1.0f), 0);
    instrument.play (midi, largestBlock, [] { return largestBlock; });
    instrument.instance.allNotesOff();

    midi.clear();
    midi.addEvent (juce::MidiMessage::noteOn (1, 62, 1.0f), 0);
    midi.addEvent (juce::MidiMessage::noteOff (1, 62), 400);
    instrument.play (midi, 48000, [] { return largestBlock; });
    CHECK (instrument.root.countActiveVoices() == 3);
}

TEST_CASE ("A thousand notes a second leave no voice hanging")
{
    TestInstrument instrument;
    instrument.prepare (sampleRate, largestBlock);

    juce::Random random (7);
    const auto numSeconds = test::isLongRun() ? 60 : 10;
    std::array<int, 128> numHeld {};

    for (int second = 0; second < numSeconds; ++second)
    {
        juce::MidiBuffer midi;

        for (int i = 0; i < 1000; ++i)
        {
            const auto note = random.nextInt (128), time = i * 48;
            const auto isOn = numHeld[(size_t) note] == 0 || random.nextInt (4) == 0;
            numHeld[(size_t) note] += isOn ? 1 : -1;
            midi.addEvent (isOn ? juce::MidiMessage::noteOn (1, note, 0.5f) : juce::MidiMessage::noteOff (1, note), time);
        }

        instrument.play (midi, 48000, [&] { return 1 + random.nextInt (largestBlock); });
    }

    juce::MidiBuffer ends;

    for (int note = 0; note < 128; ++note)
        for (; numHeld[(size_t) note] > 0; --numHeld[(size_t) note])
            ends.addEvent (juce::MidiMessage::noteOff (1, note), note);

    instrument.play (ends, 96000, [] { return largestBlock; });
    CHECK (instrument.root.countActiveVoices() == 0);
}

TEST_CASE ("Modules come and go while notes are played")
{
    std::atomic<int> numChanges { 0 };
    TestInstrument instrument;
    auto& modules = instrument.instance.getGlobalAsyncModuleHandler();
    int numAdded = 0;

    // The lists of the chains change on another thread, so they are only read through an iterator.
    const auto findSynths = [&]
    {
        juce::Array<ModulatorSynth*> synths;

        for (Processor::Iterator<ModulatorSynth> i (&instrument.root); auto* synth = i.getNextProcessor();)
            if (! synth->isPendingDelete())
                synths.add (synth);

        return synths;
    };

    const auto findChain = [&] (juce::Random& random)
    {
        juce::Array<ModulatorSynthChain*> chains;

        for (auto* synth : findSynths())
            if (auto* chain = dynamic_cast<ModulatorSynthChain*> (synth))
                chains.add (chain);

        return chains[random.nextInt (chains.size())];
    };

    const auto findSynth = [&] (juce::Random& random) -> ModulatorSynth*
    {
        const auto synths = findSynths();
        return synths.size() > 1 ? synths[1 + random.nextInt (synths.size() - 1)] : nullptr;    // not the root
    };

    const auto insertInto = [&numChanges] (ModulatorSynthChain* chain)
    {
        return [&numChanges, target = WeakReference<Processor> (chain)] (Processor* p)
        {
            ++numChanges;
            std::unique_ptr<Processor> module (p);

            if (auto* c = dynamic_cast<Chain*> (target.get()))
                c->getHandler()->add (std::move (module), nullptr);

            return SafeFunctionCall::Status::OK;
        };
    };

    const auto takeOut = [] (Processor* p)
    {
        if (auto* parent = dynamic_cast<Chain*> (p->getParentProcessor()))
            parent->getHandler()->remove (p).release();

        return SafeFunctionCall::Status::OK;
    };

    test::playAtRandom (instrument,
    {
        { "add", [&] (auto& random)
        {
            if (auto* chain = findChain (random); findSynths().size() < 12)
            {
                const auto type = random.nextInt (4) == 0 ? "SynthChain" : "SineSynth";
                modules.addAsync (chain->getFactoryType()->createProcessorByType (type, "Added " + juce::String (++numAdded)).release(), insertInto (chain));
            }
        } },
        { "remove", [&] (auto& random)
        {
            if (auto* synth = findSynth (random))
                modules.removeAsync (synth, takeOut);
        } },
        { "move", [&] (auto& random)
        {
            if (auto* synth = findSynth (random); synth != nullptr && dynamic_cast<Chain*> (synth) == nullptr)
                instrument.instance.getKillStateHandler().deferToThread (synth, [takeOut, insert = insertInto (findChain (random))] (Processor* p)
                {
                    takeOut (p);
                    return insert (p);
                }, KillStateHandler::TargetThread::SampleLoadingThread);
        } },
        { "clear", [&] (auto& random)
        {
            if (auto* chain = findChain (random); chain != &instrument.root)
                instrument.instance.getKillStateHandler().deferToThread (chain, [] (Processor* p)
                {
                    dynamic_cast<Chain*> (p)->getHandler()->clear();
                    return SafeFunctionCall::Status::OK;
                }, KillStateHandler::TargetThread::SampleLoadingThread);
        } },
        { "bypass", [&] (auto& random)
        {
            if (auto* synth = findSynth (random))
                synth->setBypassed (! synth->isBypassed(), juce::sendNotification);
        } }
    });
    CHECK (numChanges > 0);
}
