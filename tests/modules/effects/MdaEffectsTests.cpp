#include <doctest/doctest.h>
#include "dsp/mda/MdaDegrade.h"
#include "dsp/mda/MdaLimiter.h"
#include "modules/effects/GainCollector.h"
#include "tests/core/TestModules.h"
#include "tests/modules/effects/EffectPlayer.h"
#include "tests/support/Audio.h"

using namespace orva;
using namespace orva::test;

TEST_CASE ("Limiter: loud sounds end where each knee lets them, quiet ones pass")
{
    EffectPlayer player ("Limiter");
    const auto trim = std::pow (10.0f, 0.2f), threshold = std::pow (10.0f, -0.8f);

    // Hard: 0.5 g |L + R| stays around the threshold
    CHECK (player.playLevels (0.01f, 0.01f, 2000)[0] == doctest::Approx (0.01f * trim).epsilon (0.001));
    CHECK (player.playLevels (0.9f, 0.9f, 2000)[0] == doctest::Approx (threshold * trim).epsilon (0.02));

    player.set (mdaLimiter::Knee, 0.51f);
    const auto softThreshold = std::pow (10.0f, -0.2f);
    CHECK (player.playLevels (0.9f, 0.9f, 2000)[0] == doctest::Approx (0.9f * trim / (1.0f + softThreshold * 1.8f)).epsilon (0.001));

    const auto saved = player.effect->exportAsValueTree();
    CHECK (static_cast<float> (saved["Release"]) == 0.5f);
    CHECK (static_cast<float> (saved["Attack"]) == 0.15f);
    CHECK (player.effect->getIdentifierForParameterIndex (2) == juce::Identifier ("Attack"));

    CHECK (player.playLevels (std::numeric_limits<float>::infinity(), 0.0f, 1)[0] != 0.0f);
    CHECK (player.playLevels (0.01f, 0.01f, 2000)[0] == doctest::Approx (0.01f * trim / (1.0f + softThreshold * 0.02f)).epsilon (0.001));
}

TEST_CASE ("Degrade: steps, clipping and mix, at any sample rate")
{
    for (const double rate : { 8000.0, 48000.0, 192000.0 })
    {
        EffectPlayer player ("Degrade", rate);
        player.set (mdaDegrade::Quant, 0.0f);       // steps of an eighth
        player.set (mdaDegrade::NonLin, 0.5f);
        player.set (mdaDegrade::Headroom, 1.0f);
        CHECK (player.playLevels (0.6f, -0.6f, 400)[0] == doctest::Approx (-0.25f).epsilon (0.01));
        CHECK (player.playLevels (0.6f, -0.6f, 400)[1] == doctest::Approx (0.25f).epsilon (0.01));

        player.set (mdaDegrade::Headroom, 0.0f);
        CHECK (player.playLevels (0.6f, 0.6f, 400)[0] == doctest::Approx (-std::pow (10.0f, -1.5f)).epsilon (0.01));

        player.set (mdaDegrade::Output, 0.25f);
        CHECK (player.playLevels (0.6f, 0.6f, 400)[0] == doctest::Approx (0.75f * 0.6f - 0.25f * std::pow (10.0f, -1.5f)).epsilon (0.01));
    }
}

TEST_CASE ("Degrade: a bass note that fades through the lowest filter sounds the same wherever blocks end")
{
    const auto play = [] (int blockSize)
    {
        mdaDegrade effect;
        effect.setSampleRate (48000.0);
        effect.setParameter (mdaDegrade::Quant, 0.0f);
        effect.setParameter (mdaDegrade::PostFilt, 0.0f);

        juce::AudioBuffer<float> audio (2, 48000);

        for (int i = 0; i < 48000; ++i)
            for (int c = 0; c < 2; ++c)
                audio.setSample (c, i, std::sin (0.005f * static_cast<float> (i)) * std::exp (-0.0001f * static_cast<float> (i)));

        for (int start = 0; start < 48000; start += blockSize)
        {
            float* const channels[] { audio.getWritePointer (0, start), audio.getWritePointer (1, start) };
            effect.processReplacing (channels, channels, blockSize);
        }

        return audio;
    };

    checkSameAudio (play (8), play (48000));
}

TEST_CASE ("Gain collector: the sound passes, its level is followed")
{
    EffectPlayer player ("GainCollector");
    const auto& collector = static_cast<GainCollector&> (*player.effect);
    CHECK (player.playLevels (-0.4f, 0.8f, 1)[0] == -0.4f);
    CHECK (collector.getCurrentLevel() == 0.4f);

    // After 2 pi times less than the time, the rest is 1 / e.
    player.set (GainCollector::Smoothing, 6.2832f * 5120.0f / 48.0f);
    player.playLevels (2.0f, 0.0f, 10);
    CHECK (collector.getCurrentLevel() == doctest::Approx (1.0 - 0.6 / 2.71828).epsilon (0.001));
}
