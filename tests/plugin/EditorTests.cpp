/*
 * Plays four plugin instances, each on a thread of its own, while the test's thread opens and
 * closes editors, loads and saves, restarts the audio and replaces instances at random. What the
 * playing threads find comes back through two atomic flags, one for sound and one for values that
 * are not finite, which are read at the end. A lock in the track keeps a restart out of a running
 * block; editors, presets and states don't take it here, so they may overlap with playing. The
 * random choices derive from one seed, which a failed check reports.
 */
#include <doctest/doctest.h>

#include <thread>
#include "core/pools/FrontendHandler.h"
#include "core/presets/UserPresetHandler.h"
#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessor.h"
#include "tests/support/Messages.h"
#include "tests/support/OffscreenWindow.h"
#include "tests/support/player/RunLength.h"

namespace orva::test
{

namespace
{
    /** An instance as a host has it: a thread of its own plays it and its automation, while its editor comes and goes. */
    class Track
    {
    public:
        explicit Track (juce::int64 seed) : random (seed)
        {
            processor->prepareToPlay (48000.0, 256);
            // Starts when the members are initialised and the processor is prepared, since play()
            // uses both at once.
            thread = std::thread ([this] { play(); });
        }

        ~Track()
        {
            stopping = true;
            thread.join();
            // The window was built on the editor but is declared before it, so the members' own
            // destruction would take the editor first.
            closeEditor();
        }

        void openEditor()
        {
            closeEditor();
            editor.reset (processor->createEditor());
            window = std::make_unique<OffscreenWindow> (*editor);
            window->takePicture();
        }

        void closeEditor()
        {
            window = nullptr;
            editor = nullptr;
        }

        void restartAudio (double sampleRate, int largestBlock)
        {
            // Waits for the end of a running block. The new size is set under the same lock, so
            // the next block is no longer than what was prepared.
            const std::lock_guard lock (renderLock);
            processor->releaseResources();
            processor->prepareToPlay (sampleRate, largestBlock);
            blockSize = largestBlock;
        }

        const std::unique_ptr<FrontendProcessor> processor = createFrontendProcessor();
        std::atomic<bool> hasSounded { false }, hasFailed { false };
        std::unique_ptr<OffscreenWindow> window;

    private:
        void play()
        {
            const auto& parameters = processor->getParameters();
            juce::AudioBuffer<float> audio (4, 4096);
            juce::MidiBuffer midi;

            // The pause belongs to the loop's step, where the lock is free again, so
            // restartAudio() can get in between two blocks.
            for (int block = 0; ! stopping; ++block, std::this_thread::sleep_for (std::chrono::milliseconds (1)))
            {
                const std::lock_guard lock (renderLock);
                // Lengths go from 1 to blockSize. The largest that a restart sets is 16 << 7 =
                // 2048, which fits into the 4096 samples allocated.
                juce::AudioBuffer<float> part (audio.getArrayOfWritePointers(), 4, 1 + random.nextInt (blockSize));
                midi.clear();

                for (const auto note : { 48, 55, 64 })
                {
                    if (block % 64 == 0)     midi.addEvent (juce::MidiMessage::noteOn (1, note, 0.7f), 0);
                    if (block % 64 == 40)    midi.addEvent (juce::MidiMessage::noteOff (1, note), 0);
                }

                if (block % 8 == 0)
                    parameters[random.nextInt (parameters.size())]->setValue (random.nextFloat());

                if (block % 1000 < 990)
                    processor->processBlock (part, midi);
                else
                    processor->processBlockBypassed (part, midi);

                const auto peak = part.getMagnitude (0, part.getNumSamples());
                hasSounded = hasSounded || peak > 0.001f;
                hasFailed = hasFailed || ! std::isfinite (peak);
            }
        }

        juce::Random random;                    // the audio thread's
        std::mutex renderLock;                  // guards what follows
        int blockSize = 256;

        std::unique_ptr<juce::AudioProcessorEditor> editor;
        std::atomic<bool> stopping { false };
        std::thread thread;
    };
}

TEST_CASE ("a host with four tracks opens editors, loads and saves presets and projects, and replaces instances, while all of them play")
{
    FrontendHandler::writeSampleFolderLink (juce::File (ORVA_SAMPLES));
    const auto seed = randomTestSeed();
    CAPTURE (seed);
    juce::Random random (seed);
    std::unique_ptr<Track> tracks[4];
    // One for the four tracks: what was saved from one may be opened in another.
    juce::MemoryBlock project;

    for (auto& track : tracks)
        track = std::make_unique<Track> (random.nextInt64());

    /** Some hosts save on a thread of their own. */
    const auto save = [&] (Track& track)
    {
        std::atomic<bool> isDone { false };
        std::thread saving ([&] { track.processor->getStateInformation (project); isDone = true; });
        // A timeout is reported but still ends in join(), because the thread refers to locals of
        // this function.
        CHECK (waitUntil ([&] { return isDone.load(); }, 60000));
        saving.join();
    };

    const auto end = juce::Time::getMillisecondCounterHiRes() + randomTestSeconds() * 1000.0;

    while (juce::Time::getMillisecondCounterHiRes() < end)
    {
        auto& track = tracks[random.nextInt (4)];
        // Belongs to the present instance, so nothing may use it once case 11 has replaced that.
        auto& presets = track->processor->getUserPresetHandler();

        switch (random.nextInt (12))
        {
            case 0: case 1: case 2:     track->openEditor(); break;
            case 3: case 4:             track->closeEditor(); break;
            case 5: case 6:             presets.loadAdjacentUserPreset (random.nextBool(), random.nextBool()); break;
            case 7:                     presets.getWriter().replaceFile (presets.getPaths().getUserPresetFolder().getChildFile ("Mine/Soft/Late.preset"), presets.getWriter().keepSound(), true); break;
            case 8:                     save (*track); break;
            case 9:                     track->processor->setStateInformation (project.getData(), static_cast<int> (project.getSize())); break;
            case 10:                    track->restartAudio (random.nextBool() ? 44100.0 : 96000.0, 16 << random.nextInt (8)); break;
            // Emptied first, or the new instance would be built while the old one still plays.
            case 11:                    track = nullptr; track = std::make_unique<Track> (random.nextInt64()); break;
        }

        pumpMessages (random.nextInt (50));
    }

    for (auto& track : tracks)
    {
        // An instance may have been made a moment ago and needs time for its first note.
        CHECK (waitUntil ([&] { return track->hasSounded.load(); }, 20000));
        CHECK_FALSE (track->hasFailed);
    }
}

} // namespace orva::test
