#include <doctest/doctest.h>
#include "core/controller/BlockRenderer.h"
#include "core/controller/EventIdTable.h"
#include "core/controller/HostBlockAdapter.h"
#include "core/controller/TempoListener.h"
#include "tests/core/TestRoot.h"
#include "tests/support/HeadlessInstance.h"
#include "tests/support/RealtimeGuard.h"

namespace orva::test
{

struct PlayingInstance : public HeadlessInstance
{
    explicit PlayingInstance (int size = 512) : root (setRoot (std::make_unique<TestRoot> (this)))
    {
        root.received.reserve (1000);
        prepareForPlayback (48000.0, size);
    }

    TestRoot& root;
};

TEST_CASE ("block step: every block size gives the same samples, and notes start within 8 samples of their time")
{
    const std::vector<std::vector<int>> hosts { { 1 }, { 7 }, { 64 }, { 100 }, { 512 }, { 512, 1, 3, 0, 8, 77, 300, 9 } };

    for (const auto& sizes : hosts)
    {
        CAPTURE (sizes.size());
        CAPTURE (sizes[0]);

        PlayingInstance instance;
        int position = 0, numErrors = 0;

        for (size_t block = 0; position < 4000; ++block)
        {
            const auto size = sizes[block % sizes.size()];
            juce::AudioBuffer<float> audio (2, size);
            juce::MidiBuffer midi;

            for (int i = 0; i < size; ++i)
                if ((position + i) % 101 == 0)
                    midi.addEvent (juce::MidiMessage::noteOn (1, (position + i) / 101, 1.0f), i);

            {
                const RealtimeGuard guard ("a block");
                instance.renderBlock (audio, midi);
            }

            for (int i = 0; i < size; ++i)
                numErrors += audio.getSample (1, i) == (float) (position + i) ? 0 : 1;

            position += size;
        }

        CHECK (numErrors == 0);
        CHECK (instance.root.allOnRaster);
        CHECK (instance.root.largestBlock <= 512);
        CHECK (std::isfinite (instance.getBlockRenderer().getCpuUsage()));
        CHECK (instance.root.received.size() >= 39);

        for (const auto& note : instance.root.received)
        {
            const auto wanted = note.event.getNoteNumber() * 101;
            CHECK (note.position >= wanted);
            CHECK (note.position < wanted + 8);
        }
    }
}

TEST_CASE ("block step: the ends of notes survive silent blocks")
{
    PlayingInstance instance;
    juce::AudioBuffer<float> audio (2, 64);
    juce::MidiBuffer midi;

    midi.addEvent (juce::MidiMessage::noteOn (1, 60, 1.0f), 0);
    midi.addEvent (juce::MidiMessage::noteOn (1, 62, 1.0f), 0);
    instance.renderBlock (audio, midi);

    const auto playWhileSilent = [&] (int note)
    {
        midi.addEvent (juce::MidiMessage::noteOff (1, note), 40);
        midi.addEvent (juce::MidiMessage::noteOn (1, 70, 1.0f), 41);
        audio.setSample (0, 0, 1.0f);
        instance.renderBlock (audio, midi);
        CHECK (audio.getMagnitude (0, 64) == 0.0f);
        CHECK (midi.isEmpty());
    };

    // Once because another thread holds the lock, once because silence was asked for.
    {
        std::atomic<bool> locked { false }, mayUnlock { false };
        std::thread holder ([&] { const std::scoped_lock lock (instance.getLock()); locked = true; while (! mayUnlock) juce::Thread::sleep (1); });

        while (! locked)
            juce::Thread::sleep (1);

        playWhileSilent (60);
        mayUnlock = true;
        holder.join();
    }

    {
        const SuspendHelpers::ScopedTicket ticket (&instance);

        for (int i = 0; i < 5; ++i)
            instance.renderBlock (audio, midi);

        playWhileSilent (62);
    }

    instance.renderBlock (audio, midi);

    // Both notes, and both ends. What was started in a silent block never comes.
    const auto& events = instance.root.received;
    REQUIRE (events.size() == 4);
    CHECK (events[2].event.isNoteOff());
    CHECK (events[2].event.getEventId() == events[0].event.getEventId());
    CHECK (events[3].event.getEventId() == events[1].event.getEventId());
}

TEST_CASE ("block step: after a silence no block takes longer than it may, and the sound is where it would be without it")
{
    constexpr int size = 512;       // 10 ms, of which a step through the silence takes all
    PlayingInstance instance (size);
    instance.root.millisecondsToSkip = 10;
    juce::AudioBuffer<float> audio (2, size);
    juce::MidiBuffer midi;
    std::vector<bool> isSilent;

    for (int block = 0; block < 20; ++block)
    {
        std::optional<SuspendHelpers::ScopedTicket> silence;

        if (block >= 1 && block < 11)
            silence.emplace (&instance);

        const auto numBefore = instance.root.numRendered;
        juce::Thread::sleep (10);       // a host that is ahead of the clock has more time
        instance.renderBlock (audio, midi);
        isSilent.push_back (audio.getMagnitude (0, size) == 0.0f);
        CHECK (instance.root.numRendered - numBefore <= 2048 + size);

        if (! isSilent.back())
            CHECK (audio.getSample (0, size - 1) == static_cast<float> (size * (block + 1) - 1));
    }

    CHECK (isSilent[11]);
    CHECK_FALSE (isSilent[12]);
}

TEST_CASE ("block step: a note that was played twice, and ends twice while the instrument is silent, leaves no key down")
{
    PlayingInstance instance;
    juce::AudioBuffer<float> audio (2, 64);
    juce::MidiBuffer midi;

    for (int i = 0; i < 2; ++i)
        midi.addEvent (juce::MidiMessage::noteOn (1, 60, 1.0f), i);

    instance.renderBlock (audio, midi);

    {
        const SuspendHelpers::ScopedTicket ticket (&instance);

        for (int i = 0; i < 5; ++i)
            instance.renderBlock (audio, midi);

        for (int i = 0; i < 2; ++i)
            midi.addEvent (juce::MidiMessage::noteOff (1, 60), i);

        instance.renderBlock (audio, midi);
    }

    CHECK (instance.getEventIdTable().countHeldKeys (60, 1) == 2);
    instance.renderBlock (audio, midi);
    CHECK (instance.getEventIdTable().countHeldKeys (60, 1) == 0);
}

TEST_CASE ("block step: a lock that others take for moments leaves no gap in the sound")
{
    PlayingInstance instance;
    instance.setNonRealtime (true);     // which has more patience with a busy machine
    std::atomic<bool> stopping { false };
    std::thread others ([&]
    {
        for (; ! stopping; std::this_thread::sleep_for (std::chrono::microseconds (50)))
        {
            const std::scoped_lock lock (instance.getLock());
            std::this_thread::sleep_for (std::chrono::microseconds (50));
        }
    });

    juce::AudioBuffer<float> audio (2, 512);
    juce::MidiBuffer midi;
    int numGaps = 0;

    for (int block = 0; block < 200; ++block)
    {
        instance.renderBlock (audio, midi);
        numGaps += audio.getSample (0, 511) == static_cast<float> (512 * block + 511) ? 0 : 1;
    }

    stopping = true;
    others.join();
    CHECK (numGaps == 0);
}

TEST_CASE ("block step: live, too, a block waits a moment for the lock")
{
    constexpr int blockSize = 48000;        // a second: enough for a busy machine
    PlayingInstance instance (blockSize);
    juce::AudioBuffer<float> audio (2, blockSize);
    juce::MidiBuffer midi;

    for (int i = 0; i < 3; ++i)
    {
        std::atomic<bool> isLocked { false }, isWanted { false };
        std::thread other ([&]
        {
            const std::scoped_lock lock (instance.getLock());
            isLocked = true;
            isLocked.notify_one();
            isWanted.wait (false);
            std::this_thread::sleep_for (std::chrono::milliseconds (20));
        });

        isLocked.wait (false);
        isWanted = true;
        isWanted.notify_one();
        instance.renderBlock (audio, midi);
        other.join();
        CHECK (audio.getMagnitude (0, blockSize) > 0.0f);
    }
}

TEST_CASE ("block step: keys and pedals that were down when the audio stopped come up when it starts again")
{
    PlayingInstance instance;
    juce::AudioBuffer<float> audio (2, 512);
    juce::MidiBuffer midi;
    midi.addEvent (juce::MidiMessage::controllerEvent (3, 64, 127), 0);
    midi.addEvent (juce::MidiMessage::noteOn (3, 60, 1.0f), 0);
    instance.renderBlock (audio, midi);

    instance.root.received.clear();
    instance.prepareForPlayback (96000.0, 512);
    instance.renderBlock (audio, midi);

    const auto hasCome = [&] (auto&& isIt) { return std::any_of (instance.root.received.begin(), instance.root.received.end(), [&] (auto& r) { return isIt (r.event); }); };
    CHECK (hasCome ([] (auto& e) { return e.isNoteOff() && e.getNoteNumber() == 60 && e.getChannel() == 3; }));
    CHECK (hasCome ([] (auto& e) { return e.isPedal() && ! e.isPedalDown() && e.getChannel() == 3; }));
}

TEST_CASE ("block step: neither a flood of controllers nor the end of all keys of all channels leaves a note hanging")
{
    for (const bool endsAllKeys : { false, true })
    {
        CAPTURE (endsAllKeys);
        PlayingInstance instance;
        juce::AudioBuffer<float> audio (2, 512);
        juce::MidiBuffer midi;
        midi.addEvent (juce::MidiMessage::noteOn (1, 60, 1.0f), 0);

        for (int i = 0; i < 400; ++i)
            midi.addEvent (endsAllKeys ? juce::MidiMessage::noteOff (2 + i / 128, i % 128) : juce::MidiMessage::controllerEvent (1, 20, i % 128), i);

        midi.addEvent (juce::MidiMessage::noteOff (1, 60), 500);
        instance.renderBlock (audio, midi);

        const auto& received = instance.root.received;
        CHECK (received.front().event.isNoteOn());
        CHECK (std::count_if (received.begin(), received.end(), [] (auto& r) { return r.event.isNoteOff(); }) == 1);
    }
}

TEST_CASE ("block step: a host that resets all controllers brings pedals, expression and wheels to rest, also while the instrument is silent")
{
    PlayingInstance instance;
    juce::AudioBuffer<float> audio (2, 512);

    for (const auto isSilent : { false, true })
    {
        juce::MidiBuffer midi;
        midi.addEvent (juce::MidiMessage::controllerEvent (1, 64, 127), 0);
        instance.renderBlock (audio, midi);
        instance.root.received.clear();

        for (const auto& [number, value] : { std::pair (11, 20), std::pair (121, 0), std::pair (11, 90) })
            midi.addEvent (juce::MidiMessage::controllerEvent (1, number, value), 0);

        if (isSilent)
        {
            const SuspendHelpers::ScopedTicket ticket (&instance);
            instance.renderBlock (audio, midi);
        }

        for (int i = 0; i < 5; ++i)
            instance.renderBlock (audio, midi);

        const auto hears = [&] (auto&& condition)
        {
            return std::any_of (instance.root.received.begin(), instance.root.received.end(), [&] (auto& r) { return condition (r.event); });
        };

        for (const auto& [number, value] : { std::pair (64, 0), std::pair (66, 0), std::pair (1, 0), std::pair (11, 127) })
            CHECK (hears ([&] (auto& e) { return e.isControllerOfType (number) && e.getControllerValue() == value; }));

        CHECK (hears ([] (auto& e) { return e.isPitchBend() && e.getPitchBendValue() == 8192; }));
        CHECK (hears ([] (auto& e) { return e.isChannelPressure() && e.getAftertouchValue() == 0; }));
        CHECK (instance.root.received.back().event.getControllerValue() == 90);     // played behind the reset
    }
}

TEST_CASE ("block step: a note played twice before its end pairs with its own ends")
{
    PlayingInstance instance;
    juce::AudioBuffer<float> audio (2, 64);
    juce::MidiBuffer midi;

    for (int i = 0; i < 6; ++i)
        midi.addEvent (i < 2 ? juce::MidiMessage::noteOn (1, 60, 1.0f) : juce::MidiMessage::noteOff (1, 60), 8 * i);

    instance.renderBlock (audio, midi);

    const auto& events = instance.root.received;
    REQUIRE (events.size() == 4);       // the other ends belong to no note
    CHECK (events[2].event.getEventId() == events[0].event.getEventId());
    CHECK (events[3].event.getEventId() == events[1].event.getEventId());

    instance.allNotesOff();
    midi.addEvent (juce::MidiMessage::noteOn (1, 61, 1.0f), 0);
    instance.renderBlock (audio, midi);
    REQUIRE (events.size() == 6);
    CHECK (events[4].event.isAllNotesOff());
    CHECK (events[5].event.isNoteOn());
}

TEST_CASE ("preview: plays once over the instrument, and fades when it is stopped")
{
    PlayingInstance instance;
    auto& preview = instance.getBlockRenderer().getPreviewPlayer();
    juce::MidiBuffer midi;
    int position = 0;

    const auto play = [&]
    {
        juce::AudioBuffer<float> ones (2, 20000);
        ones.clear();

        for (int i = 0; i < ones.getNumSamples(); ++i)
            ones.setSample (0, i, 1.0f);

        preview.play (std::move (ones));
    };

    // The sound without the instrument's own ramp, which leaves the preview.
    const auto render = [&] (int numBlocks)
    {
        std::vector<float> result;

        for (juce::AudioBuffer<float> audio (2, 500); --numBlocks >= 0; position += 500)
        {
            instance.renderBlock (audio, midi);

            for (int i = 0; i < 500; ++i)
                result.push_back (audio.getSample (0, i) - (float) (position + i));
        }

        return result;
    };

    play();
    const auto whole = render (50);
    CHECK (std::count (whole.begin(), whole.end(), 1.0f) == 20000);
    CHECK (whole.back() == 0.0f);

    play();
    render (2);
    preview.stop();
    const auto faded = render (30);
    CHECK (faded.front() > 0.9f);
    CHECK (faded.back() < 0.2f);

    for (size_t i = 1; i < faded.size(); ++i)
        REQUIRE (std::abs (faded[i] - faded[i - 1]) < 0.01f);
}

//==============================================================================
TEST_CASE ("host blocks: longer ones are cut, and one host gets blocks of one size")
{
    juce::AudioBuffer<float> audio (2, 2000);
    juce::MidiBuffer midi;

    SUBCASE ("slices")
    {
        PlayingInstance instance;
        HostBlockAdapter adapter (instance, false);

        audio.setSample (0, 0, 1.0f);
        adapter.processHostBlock (audio, midi);

        adapter.prepareHostBlocks (48000.0, 256);
        midi.addEvent (juce::MidiMessage::noteOn (1, 60, 1.0f), 1000);
        const auto before = instance.root.numRendered;
        adapter.processHostBlock (audio, midi);

        CHECK (instance.root.largestBlock <= 512);
        CHECK (audio.getSample (0, 1999) == (float) (before + 1999));
        REQUIRE (instance.root.received.size() == 2);       // behind the end of all that was played before the host prepared
        CHECK (instance.root.received[1].position == before + 1000);
    }

    SUBCASE ("what a script does with a controller begins close to it, at the same time for all block sizes")
    {
        for (const auto size : { 64, 128, 512 })
        {
            PlayingInstance instance;
            HostBlockAdapter adapter (instance, false);
            adapter.prepareHostBlocks (48000.0, 512);
            std::vector<int> starts;    // of the blocks that bring a controller

            instance.root.whileRendering = [&, lastEnd = 0, numBefore = size_t (0)]() mutable
            {
                if (std::exchange (numBefore, instance.root.received.size()) != instance.root.received.size())
                    starts.push_back (lastEnd);

                lastEnd = instance.root.numRendered;
            };

            for (int start = 0; start < 1024; start += size)
            {
                juce::AudioBuffer<float> block (2, size);

                for (const auto position : { 0, 200, 210, 700 })
                    if (position >= start && position < start + size)
                        midi.addEvent (juce::MidiMessage::controllerEvent (1, 1, 50), position - start);

                adapter.processHostBlock (block, midi);
            }

            CAPTURE (size);
            CHECK (starts == std::vector<int> { 0, 192, 640 });
        }
    }

    SUBCASE ("fixed blocks")
    {
        PlayingInstance instance;
        HostBlockAdapter adapter (instance, true);
        adapter.prepareHostBlocks (48000.0, 1024);
        CHECK (adapter.getFixedBlockSize() == 256);

        int position = 0, numErrors = 0;

        for (const auto size : { 100, 1024, 3, 700, 256, 1 })
        {
            juce::AudioBuffer<float> block (2, size);
            midi.addEvent (juce::MidiMessage::noteOn (1, 60, 1.0f), size - 1);
            adapter.processHostBlock (block, midi);

            for (int i = 0; i < size; ++i)
                numErrors += block.getSample (0, i) == (float) juce::jmax (0, position + i - 256) ? 0 : 1;

            position += size;
        }

        CHECK (numErrors == 0);
        REQUIRE (instance.root.received.size() == 4);   // the other two wait for a full block
        CHECK (instance.root.received[0].position == 99);
        CHECK (instance.root.received[3].position == 1826);
    }
}

TEST_CASE ("oversampling: the factor follows from the wanted rate")
{
    struct { double hostRate, minimum; int factor; } cases[]
    {
        { 44100.0, 1.0, 1 }, { 44100.0, 44000.0, 1 }, { 44100.0, 96000.0, 2 }, { 48000.0, 96000.0, 2 }, { 44100.0, 176400.0, 4 }, { 44100.0, 384000.0, 8 }
    };

    for (const auto& c : cases)
    {
        CAPTURE (c.minimum);
        PlayingInstance instance;
        instance.prepareForPlayback (c.hostRate, 512);
        CHECK (instance.getBlockRenderer().setMinimumSampleRate (c.minimum) == (c.factor != 1));
        CHECK (instance.root.sampleRate == c.hostRate * c.factor);
        CHECK (instance.root.blockSize == 512 * c.factor);

        juce::AudioBuffer<float> audio (2, 100);
        juce::MidiBuffer midi;
        instance.renderBlock (audio, midi);
        instance.root.received.clear();
        midi.addEvent (juce::MidiMessage::noteOn (1, 60, 1.0f), 52);
        instance.renderBlock (audio, midi);
        REQUIRE (instance.root.received.size() == 1);
        CHECK (instance.root.received[0].position == 152 * c.factor);
    }
}

//==============================================================================
TEST_CASE ("tempo: the override wins, within its limits, and listeners hear of changes only")
{
    struct Listener : public TempoListener
    {
        void tempoChanged (double newTempo) override    { tempo = newTempo; ++numCalls; }
        double tempo = 0.0;
        int numCalls = 0;
    };

    PlayingInstance instance;
    Listener listener;
    instance.addTempoListener (&listener);
    instance.addTempoListener (&listener);

    struct { double wanted, tempo; int numCalls; } cases[] { { 20.0, 32.0, 1 }, { 400.0, 280.0, 2 }, { 300.0, 280.0, 2 }, { 0.0, 120.0, 3 } };

    for (const auto& c : cases)
    {
        instance.setHostBpm (c.wanted);
        CHECK (instance.getHostTempo() == c.tempo);
        CHECK (listener.tempo == c.tempo);
        CHECK (listener.numCalls == c.numCalls);
    }

    instance.removeTempoListener (&listener);
    instance.setHostBpm (60.0);
    CHECK (listener.numCalls == 3);
}

} // namespace orva::test
