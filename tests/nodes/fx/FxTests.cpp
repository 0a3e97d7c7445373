#include "nodes/fx/BitCrush.h"
#include "nodes/fx/Haas.h"
#include "nodes/fx/PhaseDelay.h"
#include "nodes/fx/Reverb.h"
#include "nodes/fx/SampleAndHold.h"
#include "tests/nodes/Alone.h"

using namespace scriptnode;
using namespace scriptnode::test;

namespace
{
Sound createRamp (int numSamples)
{
    Sound sound (1, numSamples);
    std::iota (sound.getWritePointer (0), sound.getWritePointer (0) + numSamples, 0.0f);
    return sound;
}

Sound createImpulse (int numChannels, int numSamples)
{
    auto sound = createConstant (numChannels, numSamples, 0.0f);

    for (int c = 0; c < numChannels; ++c)
        sound.setSample (c, 0, 1.0f);

    return sound;
}

std::vector<float> getStart (const Sound& sound, int numSamples, int channel = 0)
{
    return { sound.getReadPointer (channel), sound.getReadPointer (channel) + numSamples };
}
} // namespace

TEST_CASE ("Sample and hold: each captured sample stays for the factor and one more")
{
    Alone<fx::sampleandhold_impl<1>> hold;
    CHECK (getStart (hold.process (createRamp (6)), 6) == std::vector { 0.0f, 0.0f, 2.0f, 2.0f, 4.0f, 4.0f });

    hold->setFactor (3.5);    // 4
    hold->reset();
    CHECK (getStart (hold.process (createRamp (7)), 7) == std::vector { 0.0f, 0.0f, 0.0f, 0.0f, 0.0f, 5.0f, 5.0f });
}

TEST_CASE ("Bit crusher: the middle of each step")
{
    Alone<fx::bitcrush_impl<1>> crusher;
    CHECK (crusher.process (createConstant (1, 1, 0.0f)).getSample (0, 0) == -std::exp2 (-17.0f));

    for (const auto& [bits, input, output] : { std::tuple { 4.0, 0.3f, 0.28125f }, { 4.0, -0.3f, -0.28125f }, { 4.0, 1.5f, 1.46875f }, { -3.0, 0.0f, -0.25f } })
    {
        crusher->setBitDepth (bits);
        CHECK (crusher.process (createConstant (1, 5, input)).getSample (0, 4) == output);
    }
}

TEST_CASE ("Phase delay: an all-pass filter that keeps its frequency at every sample rate")
{
    Alone<fx::phase_delay_impl<1>> filter (3);
    filter->setFrequency (1000.0);
    filter.prepare (48000.0);

    const auto k = 0.92f;
    const auto sound = filter.process (createImpulse (3, 4));

    for (int c = 0; c < 2; ++c)
    {
        CHECK (sound.getSample (c, 0) == doctest::Approx (-k));
        CHECK (sound.getSample (c, 1) == doctest::Approx (1.0f - k * k));
        CHECK (sound.getSample (c, 2) == doctest::Approx (k * (1.0f - k * k)));
    }

    CHECK (sound.getSample (2, 0) == 1.0f);
}

TEST_CASE ("Haas: one side comes later")
{
    struct Case { double position, sampleRate; int left, right; };

    for (const auto& c : { Case { 0.5, 44100.0, 441, 0 }, Case { -1.0, 44100.0, 0, 882 }, Case { 1.0, 192000.0, 3840, 0 } })
    {
        CAPTURE (c.position);
        Alone<fx::haas_impl<1>> haas;
        haas->setPosition (c.position);
        haas.prepare (c.sampleRate);

        const auto sound = haas.process (createImpulse (2, 4000));
        CHECK (sound.getSample (0, c.left) == 1.0f);
        CHECK (sound.getSample (1, c.right) == 1.0f);
    }
}

TEST_CASE ("Reverb: the room alone, and silence after a reset")
{
    Alone<fx::reverb> reverb;
    const auto sound = reverb.process (createImpulse (2, 10000));
    CHECK (sound.getMagnitude (0, 500) == 0.0f);
    CHECK (sound.getMagnitude (500, 9500) > 0.001f);

    reverb->reset();
    CHECK (reverb.process (createConstant (2, 10000, 0.0f)).getMagnitude (0, 10000) == 0.0f);
}
