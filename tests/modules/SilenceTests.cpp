#include <doctest/doctest.h>
#include "core/effects/EffectProcessorChain.h"
#include "core/factory/ModuleRegistry.h"
#include "modules/effects/GainEffect.h"
#include "modules/effects/PolyFilterEffect.h"
#include "tests/modules/synths/TestSynths.h"
#include "tests/support/player/ClickDetector.h"

using namespace orva;
using namespace orva::test;

namespace
{
    /** A sine that others silence for a change while it is played. */
    struct SilencedInstrument
    {
        static constexpr double sampleRate = 44100.0;

        explicit SilencedInstrument (int size) : blockSize (size)
        {
            auto added = std::make_unique<SineSynth> (&instance, "Sine", 16);
            synth = added.get();
            root.getHandler()->add (std::move (added), nullptr);
            detector.prepare (sampleRate);
            instance.prepareForPlayback (sampleRate, blockSize);
        }

        template <class Effect = Processor>
        Effect& addEffect (ModulatorSynth& owner, const char* type)
        {
            auto effect = ModuleRegistry::create (type, { &instance, type, 16, Modulation::GainMode });
            auto& result = dynamic_cast<Effect&> (*effect);
            owner.getEffectChain().getHandler()->add (std::move (effect), nullptr);
            return result;
        }

        void press (int key)      { midi.addEvent (juce::MidiMessage::noteOn (1, key, 1.0f), 0); }
        void release (int key)    { midi.addEvent (juce::MidiMessage::noteOff (1, key), 0); }

        /** Returns the loudness, and counts the clicks. */
        float play (double seconds)
        {
            juce::AudioBuffer<float> block (2, blockSize);
            const auto numBlocks = juce::roundToInt (seconds * sampleRate / blockSize);
            float sum = 0.0f;

            for (int i = 0; i < numBlocks; ++i, midi.clear())
            {
                instance.renderBlock (block, midi);
                detector.process (block.getReadPointer (0), blockSize, [&] (ClickDetector::Click) { ++numClicks; });
                sum += juce::square (block.getRMSLevel (0, 0, blockSize));
            }

            return std::sqrt (sum / static_cast<float> (numBlocks));
        }

        /** As a preset does while it is loaded. */
        void silenceFor (double seconds)
        {
            const SuspendHelpers::ScopedTicket ticket (&instance);
            play (seconds);
            CHECK (instance.getKillStateHandler().getState() == KillStateHandler::State::Suspended);
        }

        InstanceWithModules instance;
        ModulatorSynthChain& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 16));
        SineSynth* synth = nullptr;
        const int blockSize;
        juce::MidiBuffer midi;
        ClickDetector detector;
        int numClicks = 0;
    };
}

TEST_CASE ("an instrument falls silent without a click, whatever its effects still hold, and none of it comes back")
{
    for (const auto blockSize : { 16, 441 })
    {
        for (const auto isFilter : { false, true })
        {
            CAPTURE (blockSize);
            CAPTURE (isFilter);
            SilencedInstrument played (blockSize);

            if (isFilter)
            {
                auto& filter = played.addEffect (played.root, "PolyphonicFilter");
                filter.setInternalAttribute (PolyFilterEffect::Frequency, 260.0f);
                filter.setInternalAttribute (PolyFilterEffect::Q, 9.0f);
            }
            else
            {
                played.addEffect (*played.synth, "Chorus");
            }

            played.press (60);
            CHECK (played.play (0.3) > 0.01f);
            played.silenceFor (0.2);
            CHECK (played.play (0.2) < 0.00001f);
            CHECK (played.numClicks == 0);
        }
    }
}

TEST_CASE ("an effect that is switched on while the instrument falls silent doesn't click")
{
    SilencedInstrument played (441);
    auto& reverb = played.addEffect (*played.synth, "SimpleReverb");
    played.press (60);
    played.play (0.5);

    {
        const SuspendHelpers::ScopedTicket ticket (&played.instance);
        played.play (0.04);
        reverb.setBypassed (false, juce::dontSendNotification);
        played.play (0.4);
        CHECK (played.instance.getKillStateHandler().getState() == KillStateHandler::State::Suspended);
    }

    played.play (0.1);
    CHECK (played.numClicks == 0);
}

TEST_CASE ("the first note after a silence has its effects from the start")
{
    SilencedInstrument played (441);
    played.addEffect (*played.synth, "Delay");      // its echoes are faded out together with all effects beside it
    played.addEffect (*played.synth, "SimpleGain").setInternalAttribute (GainEffect::Gain, -20.0f);
    played.play (0.2);

    const auto playNote = [&]
    {
        played.press (60);
        return played.play (0.05);
    };

    const auto before = playNote();
    played.silenceFor (0.5);
    CHECK (playNote() == doctest::Approx (before).epsilon (0.01));
}
