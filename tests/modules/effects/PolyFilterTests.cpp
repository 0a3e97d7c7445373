#include <doctest/doctest.h>
#include "core/factory/ModuleRegistry.h"
#include "core/modulation/ModulationChainBuffer.h"
#include "modules/effects/PolyFilterEffect.h"
#include "tests/core/TestModules.h"
#include "tests/support/HeadlessInstance.h"
#include "tests/support/RealtimeGuard.h"

using namespace orva;
using namespace orva::test;

namespace
{
    /** A filter in a synthesiser with four voices, each of which sounds a sine. */
    struct FilteredVoices
    {
        explicit FilteredVoices (double rate = 48000.0) : sampleRate (rate)
        {
            filter.prepareToPlay (rate, 512);
        }

        void startVoice (int voice, int velocity)
        {
            const OrvaEvent event (OrvaEvent::Type::NoteOn, 60, velocity);
            filter.handleEvent (event);
            filter.startVoice (voice, event);
        }

        /** Renders a block of voices, and returns the largest step between two samples. */
        float render (std::initializer_list<int> voices, float amplitude = 0.5f)
        {
            juce::AudioBuffer<float> voiceBuffer (2, 512);
            sum.clear();

            const juce::ScopedNoDenormals noDenormals;
            RealtimeGuard guard ("A voice filter's block");
            filter.beginBlock();
            filter.computeMonoChainValues (0, 512);

            for (const int voice : voices)
            {
                for (int i = 0; i < 512; ++i)
                    for (int c = 0; c < 2; ++c)
                        voiceBuffer.setSample (c, i, amplitude * std::sin (static_cast<float> (position + i) * frequency));

                filter.renderVoiceBlock (voice, voiceBuffer, 0, 512);

                for (int c = 0; c < 2; ++c)
                    sum.addFrom (c, 0, voiceBuffer, c, 0, 512);
            }

            filter.processSubBlock (sum, 0, 512);
            position += 512;
            auto largestStep = 0.0f;

            for (int i = 0; i < 512; ++i)
            {
                const auto step = std::abs (sum.getSample (0, i) - lastSample);
                largestStep = step <= largestStep ? largestStep : step;
                lastSample = sum.getSample (0, i);
            }

            return largestStep;
        }

        float getLevel (std::initializer_list<int> voices)
        {
            for (int i = 0; i < 20; ++i)
                render (voices);

            return sum.getMagnitude (0, 512);
        }

        template <class Modulator>
        Modulator& modulate (int chainIndex)
        {
            auto& chain = *filter.modChains.getChain (chainIndex);
            std::unique_ptr<Modulator> modulator;

            if constexpr (std::is_same_v<Modulator, TestVoiceStart>)
                modulator = std::make_unique<Modulator> (&instance, "Modulator", 4, chain.getMode());
            else
                modulator = std::make_unique<Modulator> (&instance, "Modulator", chain.getMode());

            auto& result = *modulator;
            result.setIntensity (1.0f);
            chain.getHandler()->add (std::move (modulator), nullptr);
            filter.prepareToPlay (sampleRate, 512);
            return result;
        }

        const double sampleRate;
        float frequency = 0.3f;    // of the sine, radians per sample
        HeadlessInstance instance;
        PolyFilterEffect filter { &instance, "Filter", 4 };
        juce::AudioBuffer<float> sum { 2, 512 };
        int position = 0;
        float lastSample = 0.0f;
    };
}

TEST_CASE ("Voice filter: one filter for the sum until a modulator tells the voices apart")
{
    FilteredVoices voices;
    voices.filter.setInternalAttribute (PolyFilterEffect::Mode, static_cast<float> (FilterMode::LowPass));
    voices.filter.setInternalAttribute (PolyFilterEffect::Frequency, 100.0f);
    voices.startVoice (0, 127);
    CHECK (voices.getLevel ({ 0 }) < 0.01f);

    voices.filter.setInternalAttribute (PolyFilterEffect::Frequency, 20000.0f);
    voices.modulate<TestVoiceStart> (PolyFilterEffect::FrequencyChain);
    voices.startVoice (0, 127);
    voices.startVoice (1, 1);
    CHECK (voices.getLevel ({ 0 }) > 0.45f);
    CHECK (voices.getLevel ({ 1 }) < 0.05f);
}

TEST_CASE ("Voice filter: the sum rings on after the last voice, and then the filter rests")
{
    FilteredVoices voices;
    voices.filter.setInternalAttribute (PolyFilterEffect::Q, 10.0f);
    voices.filter.setInternalAttribute (PolyFilterEffect::Frequency, 60.0f);
    voices.frequency = 0.008f;
    voices.startVoice (0, 127);
    voices.getLevel ({ 0 });

    auto level = 1.0f, lastLevel = 1.0f;
    int numBlocks = 0;

    for (; level > 0.0f && numBlocks < 2000; ++numBlocks)
    {
        voices.render ({});
        lastLevel = std::exchange (level, voices.sum.getMagnitude (0, 512));
    }

    CHECK (numBlocks > 20);
    CHECK (numBlocks < 2000);
    CHECK (lastLevel < 0.0001f);
}

TEST_CASE ("Voice filter: the filter of the sum comes back without the sound it was left with")
{
    FilteredVoices voices;
    voices.filter.setInternalAttribute (PolyFilterEffect::Q, 10.0f);
    voices.filter.setInternalAttribute (PolyFilterEffect::Frequency, 60.0f);
    voices.frequency = 0.008f;
    voices.startVoice (0, 127);
    CHECK (voices.getLevel ({ 0 }) > 0.1f);

    auto& modulator = voices.modulate<TestVoiceStart> (PolyFilterEffect::GainChain);
    voices.render ({});
    modulator.setBypassed (true, juce::dontSendNotification);
    voices.render ({});
    CHECK (voices.sum.getMagnitude (0, 512) == 0.0f);
}

TEST_CASE ("Voice filter: in every mode, a note begins without what its voice has played before")
{
    for (int mode = 0; mode < numFilterModes; ++mode)
    {
        CAPTURE (std::string (filterModeNames[mode]));
        FilteredVoices voices;
        voices.filter.setInternalAttribute (PolyFilterEffect::Mode, static_cast<float> (mode));
        voices.filter.setInternalAttribute (PolyFilterEffect::Q, 8.0f);
        voices.modulate<TestVoiceStart> (PolyFilterEffect::GainChain);

        for (const auto amplitude : { 0.5f, 0.0f })
        {
            voices.startVoice (0, 127);
            voices.render ({ 0 }, amplitude);
            CHECK ((voices.sum.getMagnitude (0, 512) > 0.0f) == (amplitude > 0.0f));
        }
    }
}

TEST_CASE ("Voice filter: the bipolar chain moves the frequency by the cube of its intensity")
{
    FilteredVoices voices;
    voices.filter.setInternalAttribute (PolyFilterEffect::Mode, static_cast<float> (FilterMode::LowPass));
    voices.filter.setInternalAttribute (PolyFilterEffect::Frequency, 20.0f);
    voices.modulate<TestTimeVariant> (PolyFilterEffect::BipolarFrequencyChain);
    voices.startVoice (0, 127);
    voices.frequency = 2500.0f / 48000.0f * juce::MathConstants<float>::twoPi;
    CHECK (voices.getLevel ({ 0 }) < 0.001f);

    // To 0.125 * 20 kHz + 20 Hz, where a low-pass gives 3 dB less
    voices.filter.setInternalAttribute (PolyFilterEffect::BipolarIntensity, 0.5f);
    CHECK (voices.getLevel ({ 0 }) == doctest::Approx (0.5f * 0.707f).epsilon (0.02));
    CHECK (voices.filter.modChains.getChain (PolyFilterEffect::BipolarFrequencyChain)->valueToTextConverter (1.0f) == "2.5 kHz");
}

TEST_CASE ("Voice filter: attributes that can't be are refused")
{
    FilteredVoices voices;
    const auto& filter = voices.filter;

    for (const auto& [index, value, expected] : { std::tuple (PolyFilterEffect::Quality, 128.0f, 128.0f), { PolyFilterEffect::Quality, 100.0f, 128.0f },
                                                  { PolyFilterEffect::Quality, 0.0f, 128.0f }, { PolyFilterEffect::BipolarIntensity, -3.0f, -1.0f },
                                                  { PolyFilterEffect::Mode, 99.0f, 99.0f } })
    {
        voices.filter.setInternalAttribute (index, value);
        CHECK (filter.getAttribute (index) == expected);
    }

    voices.startVoice (0, 127);
    CHECK (std::isfinite (voices.getLevel ({ 0 })));
}

TEST_CASE ("Voice filter: in every mode and at every rate, a cut-off that jumps about neither clicks nor blows up")
{
    for (const double rate : { 8000.0, 48000.0, 192000.0 })
    {
        for (const bool isPolyphonic : { false, true })
        {
            for (int mode = 0; mode < numFilterModes; ++mode)
            {
                if (mode == static_cast<int> (FilterMode::RingMod))
                    continue;

                CAPTURE (rate);
                CAPTURE (isPolyphonic);
                CAPTURE (std::string (filterModeNames[mode]));

                FilteredVoices voices (rate);
                voices.frequency = 0.01f;
                voices.filter.setInternalAttribute (PolyFilterEffect::Mode, static_cast<float> (mode));

                if (isPolyphonic)
                    voices.modulate<TestVoiceStart> (PolyFilterEffect::GainChain);

                juce::Random random (1);
                voices.startVoice (0, 127);
                auto largestStep = 0.0f;

                for (int block = 0; block < 200; ++block)
                {
                    voices.filter.setInternalAttribute (PolyFilterEffect::Frequency, 20.0f * std::pow (1000.0f, random.nextFloat()));
                    voices.filter.setInternalAttribute (PolyFilterEffect::Q, 2.0f * random.nextFloat());
                    voices.filter.setInternalAttribute (PolyFilterEffect::Gain, -18.0f * random.nextFloat());
                    const auto step = voices.render ({ 0 }, 0.1f);
                    largestStep = step <= largestStep ? largestStep : step;
                }

                CHECK (largestStep < (rate < 10000.0 ? 0.1f : 0.05f));    // glides take 30 ms
            }
        }
    }
}
