#include <doctest/doctest.h>
#include "tests/sampler/SamplerInstance.h"
#include "tests/support/player/RunLength.h"

using namespace orva;
using namespace orva::test;

TEST_CASE ("a note starts the samples that lie on its key now, whatever was edited since the last one")
{
    SamplerInstance f;
    f.folder.addWave ("a.wav", juce::AudioBuffer<float> (1, 4000));

    juce::Random random (randomTestSeed());
    const auto makeKey = [&] { return random.nextInt (128); };
    const auto make = [&] { return SamplerInstance::makeSample ("a.wav", { { "LoKey", makeKey() }, { "HiKey", makeKey() } }); };

    const auto loadMap = [&]
    {
        juce::ValueTree map ("samplemap");

        for (int i = 0; i < 20; ++i)
            map.appendChild (make(), nullptr);

        f.sampler->loadEmbeddedValueTree (map);
    };

    const auto startsAllOfKey = [&] (int key)
    {
        auto& synth = static_cast<ModulatorSynth&> (*f.sampler);
        const OrvaEvent note (OrvaEvent::Type::NoteOn, key, 100);
        const auto getFound = [&] { return std::vector<ModulatorSynthSound*> (synth.getSoundsToBeStarted().begin(), synth.getSoundsToBeStarted().end()); };

        synth.gatherSoundsForEvent (note);
        const auto found = getFound();
        synth.ModulatorSynth::gatherSoundsForEvent (note);      // asks every sample
        return found == getFound();
    };

    loadMap();

    for (int step = 0; step < 200; ++step)
    {
        auto map = f.getMap().getData();
        const auto action = map.getNumChildren() < 5 ? 9 : random.nextInt (10);

        if (action == 9)
            loadMap();
        else if (action == 8)
            map.removeChild (random.nextInt (map.getNumChildren()), nullptr);
        else if (action == 7)
            map.appendChild (make(), nullptr);
        else
            map.getChild (random.nextInt (map.getNumChildren())).setProperty (action % 2 ? "LoKey" : "HiKey", makeKey(), nullptr);

        CAPTURE (randomTestSeed());
        CAPTURE (step);
        CAPTURE (action);

        // At once, and when the sampler has sorted them
        for (const auto milliseconds : { 0, 5 })
        {
            if (milliseconds > 0)
                pumpMessages (milliseconds);

            for (int key = 0; key < 128; ++key)
                REQUIRE (startsAllOfKey (key));
        }
    }
}
