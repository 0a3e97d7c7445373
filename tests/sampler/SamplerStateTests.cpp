#include <doctest/doctest.h>
#include "tests/sampler/SamplerInstance.h"

using namespace orva;
using namespace orva::test;

TEST_CASE ("a sampler's routing and its number of groups come back with a map that is loaded later")
{
    SamplerInstance player;
    juce::AudioBuffer<float> wave (1, 1000);
    wave.clear();
    player.folder.addWave ("a.wav", wave);
    player.folder.addWave ("b.wav", wave);

    auto& sampler = *player.sampler;
    const auto load = [&] (const char* name) { sampler.loadEmbeddedValueTree ({ "samplemap", { { "ID", name } }, { SamplerInstance::makeSample (name) } }); };
    const auto getRouting = [&] { return sampler.getMatrix().exportAsValueTree().toXmlString(); };

    load ("a.wav");
    sampler.setAttribute (ModulatorSampler::RRGroupAmount, 3.0f, juce::dontSendNotification);
    sampler.getMatrix().removeConnection (0, 0);
    sampler.getMatrix().addConnection (0, 1);
    const auto routing = getRouting();
    const auto whole = sampler.exportAsValueTree(), state = sampler.exportState (false);

    for (const auto isPlaying : { false, true })
    {
        CAPTURE (isPlaying);
        player.instance.prepareForPlayback (48000.0, 512);
        const auto audio = isPlaying ? std::make_unique<BackgroundAudio> (player.instance) : nullptr;

        for (const auto isWhole : { true, false })
        {
            load ("b.wav");
            CHECK (waitUntil ([&] { return player.getMap().getId().toString() == "b.wav" && getRouting() != routing; }));

            isWhole ? sampler.restoreFromValueTree (whole) : sampler.restoreState (state);
            CHECK (waitUntil ([&] { return player.getMap().getId().toString() == "a.wav" && getRouting() == routing; }));
            CHECK (waitUntil ([&] { return sampler.getRRGroupAmount() == 3; }));
        }
    }
}
