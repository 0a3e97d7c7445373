/*
 * Plays streamed sounds through a voice with its own loading thread and compares the output with
 * values computed straight from the audio. A Player owns the pool, the voice and the buffers; a
 * note is started with its pitch and offset and then rendered block by block. compareNote() plays
 * a whole note this way and calls waitForNextBuffer() before each block, so that the speed of the
 * disk doesn't decide the result. The other tests change what surrounds the note: a blocked
 * loading thread, a reused voice, missing or damaged files, and memory shared between sounds.
 */
#include "sampler/streaming/StreamingSamplerVoice.h"
#include "tests/sampler/TestDisk.h"
#include "tests/sampler/streaming/StreamedSamples.h"
#include "tests/support/Messages.h"
#include <thread>
#include <doctest/doctest.h>

namespace orva::test
{

/** A voice as its owner drives it. */
struct Player
{
    // The tests pass true for sounds from a monolith and false for those from a WAV file; the
    // loader's data type has to match the sound that is played.
    explicit Player (bool fixedPoint)
    {
        voice.prepareToPlay (44100.0, blockSize);
        voice.getLoader().setStreamingBufferDataType (! fixedPoint);
        voice.setTempBuffer (&tempBuffer);
    }

    void start (StreamingSamplerSound& sound, double pitch, int offset = 0)
    {
        voice.setStep (pitch);
        voice.setStartOffset (offset);
        voice.startNote (60, 1.0f, &sound, 0);
    }

    void render (int numSamples = blockSize)
    {
        // The voice is told beforehand how many source samples the block uses up: 256 at a pitch
        // of 2.9 are 742.4. The output isn't cleared here, so the comparisons count on the voice
        // to overwrite it.
        voice.setSamplesThisBlock (voice.getStep() * numSamples);
        voice.renderNextBlock (output, 0, numSamples);
    }

    struct WakeUp : SampleThreadPool::Job
    {
        WakeUp() : Job ("Wake up") {}
        ~WakeUp() override              { retire(); }
        Status runJob() override        { return Status::finished; }
    };

    static constexpr int blockSize = 256;
    // The order matters: members are destroyed from last to first, so the voice and then the job
    // go before the pool they use.
    SampleThreadPool pool;
    WakeUp wakeUp;
    StreamingSamplerVoice voice { pool };
    juce::AudioBuffer<float> output { 2, blockSize };
    juce::AudioBuffer<float> tempBuffer { 2, StreamingSamplerVoice::getTempBufferSize (blockSize) };
};

/** The thread that loads lets refills wait for some milliseconds, but a note needs many: another job wakes it at once. */
static bool waitForNextBuffer (const StreamingSamplerSound& sound, Player& player)
{
    const auto isThere = [&] { return sound.isWholeSampleLoaded() || player.voice.getLoader().getNextBuffer() != nullptr; };

    if (! isThere())
        player.pool.addJob (&player.wakeUp);

    // The unsigned subtraction stays right even if the counter wraps. A timeout returns false,
    // which ends the test through the caller's REQUIRE.
    for (const auto start = juce::Time::getMillisecondCounter(); ! isThere(); std::this_thread::yield())
        if (juce::Time::getMillisecondCounter() - start > 5000)
            return false;

    return true;
}

/** The largest difference between a streamed note and the same note computed from the audio. */
static double compareNote (const Samples& samples, Player& player, StreamingSamplerSound& sound, const Loop& loop, double pitch, int offset)
{
    // An unlooped note gets a tenth more than its length and has to end by itself: at pitch 1,
    // 60000 samples fill 235 of the 257 blocks allowed. A looped one runs for four lengths, 937
    // blocks, and has to be playing still.
    const auto numBlocks = (int) ((loop.end > 0 ? 4.0 : 1.1) * Samples::length / pitch / Player::blockSize);
    double position = offset, worst = 0.0;
    player.start (sound, pitch, offset);
    REQUIRE (player.voice.isPlaying());

    for (int block = 0; block < numBlocks && player.voice.isPlaying(); ++block)
    {
        REQUIRE (waitForNextBuffer (sound, player));
        player.render();

        for (int i = 0; i < Player::blockSize; ++i, position += pitch)
            for (int channel = 0; channel < 2; ++channel)
            {
                // A mono sample has to be heard on both output channels, so the right one is
                // compared with channel 0 too.
                const auto source = juce::jmin (channel, samples.audio.getNumChannels() - 1);
                const auto index = (juce::int64) position;
                // The voice should interpolate linearly: position 100.37 is 0.63 of sample 100
                // plus 0.37 of sample 101.
                const auto fraction = position - (double) index;
                const auto expected = (1.0 - fraction) * samples.getValue (source, index, loop, sound.isMonolithic())
                                        + fraction * samples.getValue (source, index + 1, loop, sound.isMonolithic());
                worst = juce::jmax (worst, std::abs (expected - player.output.getSample (channel, i)));
            }
    }

    CHECK (player.voice.isPlaying() == (loop.end > 0));
    // Only rendered blocks are compared, so a note that broke off early would pass without this.
    CHECK (position >= Samples::length);
    player.voice.resetVoice();
    return worst;
}

TEST_CASE ("a streamed note equals the one computed from its audio")
{
    const std::pair<const char*, Loop> loops[] {
        { "no loop", {} },
        { "a long loop", { 20000, 50000, 3000 } },
        { "a short loop that stays in memory", { 40000, 45000, 1000 } },
        { "a loop inside the preload", { 1500, 5000, 500 } },
        { "a tiny loop", { 30000, 30100, 0 } },
        { "a loop shorter than its crossfade", { 30000, 31000, 5000 } },
        { "a loop up to the sample's end", { 35000, Samples::length, 2000 } }
    };

    for (const auto numChannels : { 1, 2 })
    {
        Samples samples (numChannels);

        for (const auto fromMonolith : { true, false })
        {
            const auto sound = samples.makeSound (fromMonolith);
            // One player plays all 105 combinations below in turn, so anything left over from one
            // note would show in the next.
            Player player (fromMonolith);

            for (const auto& [name, loop] : loops)
                for (const auto preloadSize : { 0, 8192, -1 })
                    for (const auto pitch : { 0.37, 1.0, 1.99, 2.9, 16.0 })
                    {
                        CAPTURE (numChannels);
                        CAPTURE (fromMonolith);
                        CAPTURE (std::string (name));
                        CAPTURE (preloadSize);
                        CAPTURE (pitch);

                        // A request for 0 would leave nothing in memory, so 1000 takes its place.
                        // With -1 the whole sample is loaded and there is nothing to stream.
                        sound->applyPreloadSize (preloadSize == 0 ? 1000 : preloadSize, true);
                        sound->setLoop (loop.end > 0, loop.start, loop.end, loop.crossfade);
                        CHECK (compareNote (samples, player, *sound, loop, pitch, 100) < 1.5e-4);
                    }
        }

        // The sounds and players are gone by now, but their files may be closed a little later.
        CHECK (waitUntil ([&] { return samples.pool.getNumOpenFileHandles() == 0; }, 2000));
    }
}

TEST_CASE ("a late disk fades the voice out, and the next note plays")
{
    struct SlowJob : SampleThreadPool::Job
    {
        SlowJob() : Job ("Slow") {}
        ~SlowJob() override     { retire(); }
        Status runJob() override
        {
            // The limit frees the thread even if the test ends without a signal.
            blocked.wait (10000);
            return Status::finished;
        }

        juce::WaitableEvent blocked;
    };

    Samples samples (1);
    const auto sound = samples.makeSound (true);
    sound->applyPreloadSize (4096, false);

    Player player (true);
    SlowJob slow;
    // Occupies the loading thread before the note starts, which leaves the voice nothing but its
    // preload of 4096 samples.
    player.pool.addJob (&slow);
    player.start (*sound, 1.0);

    int numBlocks = 0;

    for (; player.voice.isPlaying() && numBlocks < 100; ++numBlocks)
        player.render();

    // The preload lasts for 16 blocks. The voice has to stop with the last of them and reach zero
    // at its very end, or the stop would click.
    CHECK (numBlocks == 4096 / Player::blockSize);
    CHECK (player.output.getSample (0, Player::blockSize - 1) == 0.0f);

    // In the shortest blocks as well
    const auto getPeak = [&] (int numSamples)
    {
        auto peak = 0.0f;

        for (; numSamples > 0; numSamples -= 8)
        {
            player.render (8);
            peak = juce::jmax (peak, player.output.getMagnitude (0, 0, 8));
        }

        return peak;
    };

    // The three calls cover 3520 + 512 + 64 = 4096 samples, exactly the preload, so the last 64
    // lie at the end of the fade.
    player.start (*sound, 1.0);
    const auto before = getPeak (3520);
    getPeak (512);
    CHECK (getPeak (64) < 0.2f * before);
    CHECK_FALSE (player.voice.isPlaying());

    slow.blocked.signal();
    // The same voice plays again, so neither the fade nor the late refill may carry over into this
    // note.
    CHECK (compareNote (samples, player, *sound, {}, 1.0, 0) < 1.5e-4);
}

TEST_CASE ("a voice that is used again waits for its own sound, whatever is still being read for the last one")
{
    constexpr int preloadSize = 2048;
    Samples samples (1);
    // The map's first entry is zero up to its last value, so audio taken from it by mistake
    // differs from the signal.
    const StreamingSamplerSound::Ptr silence (new StreamingSamplerSound (new OlacMonolithInfo (Samples::makeMap(), { samples.channelFile() }), 0, 0));
    const auto sound = samples.makeSound (true);

    for (auto* s : { silence.get(), sound.get() })
        s->applyPreloadSize (preloadSize, false);

    Player player (true);
    TestDisk disk (samples.folder);
    disk.millisecondsForRead = 50;
    player.start (*silence, 1.0);
    // A read for the silent sound has to be under way when the voice is given the other one.
    REQUIRE (waitUntil ([&] { return disk.numReads > 0; }, 5000));

    disk.millisecondsForRead = 100;
    player.start (*sound, 1.0);
    const auto numInMemory = sound->getPreloadBuffer().getNumSamples();
    REQUIRE (numInMemory < Samples::length);
    REQUIRE (waitForNextBuffer (*sound, player));

    // With 2048 samples in memory this renders ten blocks. The last two can only come from the
    // disk, and would be silent if the older read were taken for them.
    for (int position = 0; position < numInMemory + 2 * Player::blockSize; position += Player::blockSize)
    {
        player.render();
        CHECK (player.output.getSample (0, 100) == doctest::Approx (samples.audio.getSample (0, position + 100)).epsilon (0.001));
    }
}

TEST_CASE ("a sample whose file was missing plays once it is back")
{
    Samples samples (1);
    const Loop loop { 20000, 50000, 3000 };
    const auto elsewhere = samples.folder.getChildFile ("elsewhere.wav");
    samples.waveFile().moveFileTo (elsewhere);

    const auto sound = samples.makeSound (false);
    Player player (false);
    sound->setLoop (true, loop.start, loop.end, loop.crossfade);
    sound->applyPreloadSize (8192, true);
    player.start (*sound, 1.0);
    CHECK (sound->hasFailedToLoad());
    CHECK_FALSE (player.voice.isPlaying());

    elsewhere.moveFileTo (samples.waveFile());
    // The same size as before has to lead to a new attempt at the file. The loop was set while the
    // file was missing and isn't set again, so it has to be kept too.
    sound->applyPreloadSize (8192, true);
    CHECK (compareNote (samples, player, *sound, loop, 1.0, 0) < 1.5e-4);
}

TEST_CASE ("a recording streams although other programs have left texts in its file")
{
    Samples samples (1);

    {
        // Adds a chunk of 12 bytes: its name, its length of 4 and its text. The size in the RIFF
        // header stays as it was, so the chunk lies beyond it. The scope closes the stream before
        // the sound opens the file.
        juce::FileOutputStream file (samples.waveFile());       // goes on at its end
        file << "iXML";
        file.writeInt (4);
        file << "text";
    }

    const auto sound = samples.makeSound (false);
    sound->applyPreloadSize (8192, true);
    Player player (false);
    CHECK (compareNote (samples, player, *sound, {}, 1.0, 0) < 1.5e-4);
}

TEST_CASE ("the preload is as long as it needs to be")
{
    Samples samples (1);
    const auto sound = samples.makeSound (true);

    struct Case { int preloadSize, startModulation, expected; };

    // A request for 1000 is raised to 2048, and start modulation is added on top: 8192 + 1000 =
    // 9192. With 20000 the whole 60000 samples are expected and not 28192.
    for (const auto& [preloadSize, startModulation, expected] : { Case { 1000, 0, 2048 }, { 8192, 0, 8192 }, { 8192, 1000, 9192 },
                                                                  { 8192, 20000, Samples::length }, { -1, 0, Samples::length }, { 0, 0, 0 } })
    {
        CAPTURE (preloadSize);
        CAPTURE (startModulation);
        sound->setSampleRange (0, Samples::length, startModulation);
        sound->applyPreloadSize (preloadSize, true);
        CHECK (sound->getPreloadBuffer().getNumSamples() == expected);
        CHECK (sound->isWholeSampleLoaded() == (expected == Samples::length));
        // Mono samples from a monolith take 2 bytes each, so 9192 of them make 18384.
        CHECK (sound->getMemoryUsage() == 2 * expected);
    }
}

TEST_CASE ("instances that play the same samples of a file have them in memory once, and each changes only its own")
{
    for (const auto fromMonolith : { true, false })
    {
        CAPTURE (fromMonolith);
        Samples samples (1);
        const auto load = [&]
        {
            const auto sound = samples.makeSound (fromMonolith);
            sound->applyPreloadSize (fromMonolith ? 8192 : -1, true);
            return sound;
        };
        const auto getMemory = [] (const StreamingSamplerSound::Ptr& sound) -> const void*
        {
            const auto& buffer = sound->getPreloadBuffer();
            return buffer.isFloatingPoint() ? static_cast<const void*> (buffer.getFloatSamples (0)) : buffer.getFixedSamples (0);
        };

        const auto first = load(), second = load();
        CHECK (getMemory (first) == getMemory (second));

        // The new start needs other samples in memory. The second sound has to get its own and
        // leave the first one's alone, which compareNote() confirms below.
        second->setSampleRange (100, Samples::length, 0);
        CHECK (getMemory (first) != getMemory (second));

        Player player (fromMonolith);
        CHECK (compareNote (samples, player, *first, {}, 1.0, 0) < 1.5e-4);

        const auto file = fromMonolith ? samples.channelFile() : samples.waveFile();
        // The content is the same, but a newer time has to make it count as another file. The
        // first sound still holds its memory, so that address can't be given out again.
        REQUIRE (file.setLastModificationTime (juce::Time::getCurrentTime() + juce::RelativeTime::seconds (10)));
        CHECK (getMemory (load()) != getMemory (first));
    }
}

TEST_CASE ("a damaged monolith is refused with its reason")
{
    Samples samples (1);
    // Returns the text of the error, or an empty string if the monolith was accepted.
    const auto build = [&] (const juce::ValueTree& map)
    {
        try
        {
            OlacMonolithInfo::Ptr info (new OlacMonolithInfo (map, { samples.channelFile() }));
            return juce::String();
        }
        catch (const SampleLoadingError& error)
        {
            return error.getText();
        }
    };

    auto map = Samples::makeMap();
    CHECK (build (map).isEmpty());

    map.getChild (1).removeProperty ("MonolithLength", nullptr);
    CHECK (build (map) == "Error at loading sample second.wav: \nhas no monolith metadata (probably an export error)");

    // Half of it, a bit less than all, and nothing
    juce::MemoryBlock whole;
    REQUIRE (samples.channelFile().loadFileAsData (whole));

    for (const auto size : { whole.getSize() / 2, whole.getSize() - 1, (size_t) 20, (size_t) 0 })
    {
        CAPTURE (size);
        samples.channelFile().replaceWithData (whole.getData(), size);
        CHECK (build (Samples::makeMap()) == "Error at loading sample Test_Map.ch1: File is corrupt");
    }

    // The file has to be whole again, so that the errors below can only come from the map.
    samples.channelFile().replaceWithData (whole.getData(), whole.getSize());
    const auto ofAnother = "Error at loading sample Test_Map.ch1: The file belongs to another version of the sample map";
    juce::MemoryInputStream input (whole, false);
    const auto fingerprint = olac::FileHeader (input).getFingerprint();

    // What counts is the part before the first semicolon: a wrong fingerprint alone is refused,
    // but the right one after a comma is enough, and an empty part is accepted.
    for (const auto& [fingerprints, isRight] : { std::pair<juce::String, bool> ("12ab;", false), { "12ab," + fingerprint + ";", true }, { fingerprint + ";", true }, { ";" + fingerprint, true } })
    {
        map = Samples::makeMap();
        map.setProperty ("MonolithFingerprints", fingerprints, nullptr);
        CHECK (build (map) == (isRight ? "" : ofAnother));
    }

    map = Samples::makeMap();
    // 8192 + 120000 = 128192 reaches past the 68192 samples in the file, so the map can't belong
    // to it.
    map.getChild (1).setProperty ("MonolithLength", 2 * Samples::length, nullptr);
    CHECK (build (map) == ofAnother);
}

} // namespace orva::test
