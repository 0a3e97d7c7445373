/*
 * Runs a headless instance with a ModulatorSamplerSoundPool and checks which sounds and monoliths
 * the pool shares, counts and gives up. withSamplePool() has to go into the instance's
 * constructor, as getSoundPool() casts to that type afterwards. The samples are made before the
 * instance and so outlive it, which keeps their folder until it is gone.
 */
#include "core/controller/SampleManager.h"
#include "core/pools/FrontendHandler.h"
#include "core/pools/PoolCollection.h"
#include "sampler/streaming/ModulatorSamplerSoundPool.h"
#include "tests/sampler/streaming/StreamedSamples.h"
#include "tests/support/HeadlessInstance.h"
#include "tests/support/Messages.h"
#include "tests/support/ShownMessage.h"
#include <doctest/doctest.h>

namespace orva::test
{

static ModulatorSamplerSoundPool& getSoundPool (MainController& instance)
{
    auto* pool = instance.getSampleManager().getFileHandler().getPoolCollection().getPool (FileHandlerBase::Samples);
    REQUIRE (pool != nullptr);
    // Throws std::bad_cast if the instance was built with a pool of another type.
    return dynamic_cast<ModulatorSamplerSoundPool&> (*pool);
}

static ControllerParts withSamplePool()
{
    ControllerParts parts;
    parts.createSamplePool = [] (MainController& controller, FileHandlerBase& handler)
    {
        return std::make_unique<ModulatorSamplerSoundPool> (&controller, &handler);
    };
    return parts;
}

TEST_CASE ("samplers share the sounds of the instance's pool")
{
    Samples samples (1);
    HeadlessInstance instance (withSamplePool());
    auto& pool = getSoundPool (instance);

    const auto monolith = pool.loadMonolith (Samples::makeMap(), { samples.channelFile() });
    REQUIRE (monolith != nullptr);
    // The map has no ID of its own, so this one can only come from the channel file's name,
    // Test_Map.ch1.
    CHECK (monolith->getId() == "Test/Map");
    CHECK (pool.findMonolith ("Test/Map", Samples::makeMap()) == monolith);

    const PoolHelpers::Reference reference (&instance, samples.waveFile().getFullPathName(), FileHandlerBase::Samples);
    const auto load = [&] (OlacMonolithInfo::Ptr from, int settings)
    {
        // The reference is the same in each call, so only the monolith and the settings can tell
        // the sounds apart.
        return pool.getSound (reference, from.get(), settings, [&]() -> StreamingSamplerSound::Ptr
        {
            if (from != nullptr)
                return new StreamingSamplerSound (from, 0, 1);

            return new StreamingSamplerSound (samples.waveFile().getFullPathName(), pool);
        });
    };

    auto first = load (monolith, 1), same = load (monolith, 1), otherRange = load (monolith, 2), file = load (nullptr, 1);
    CHECK (same.isDuplicate);
    CHECK (same.sound == first.sound);
    CHECK_FALSE (otherRange.isDuplicate);
    CHECK_FALSE (file.isDuplicate);
    // Four requests leave three sounds, as the second got the first one's.
    CHECK (pool.getNumLoadedFiles() == 3);

    first.sound->applyPreloadSize (4096, false);
    file.sound->applyPreloadSize (4096, false);
    // Each of the 4096 mono samples takes 2 bytes from the monolith and 4 from the WAV file: 8192
    // + 16384 = 24576. The shared sound counts once, and otherRange was given no preload.
    CHECK (pool.getPreloadMemoryUsage() == 4096 * (2 + 4));

    pool.setAllowDuplicateSamples (false);
    CHECK_FALSE (load (monolith, 1).isDuplicate);

    first = same = otherRange = {};
    // Only the sound from the WAV file is still held, so it is the one left at index 0.
    CHECK (waitUntil ([&] { return pool.getNumLoadedFiles() == 1; }, 2000));
    CHECK (pool.getReference (0) == reference);
    // Index 5 is past the one sound left and gives a single empty string.
    CHECK (pool.getTextDataForId (5) == juce::StringArray (juce::String()));
}

TEST_CASE ("a monolith that can't be loaded is reported and not kept")
{
    Samples samples (1);
    HeadlessInstance instance (withSamplePool());
    auto& pool = getSoundPool (instance);
    // Has to exist before the load that causes the error.
    const ShownMessage message (instance);

    samples.channelFile().deleteFile();
    CHECK (pool.loadMonolith (Samples::makeMap(), { samples.channelFile() }) == nullptr);
    CHECK (pool.findMonolith ("Test/Map", Samples::makeMap()) == nullptr);
    CHECK (waitUntil ([&] { return message.text == "Error at loading sample Test_Map.ch1: File is corrupt"; }, 2000));
}

} // namespace orva::test
