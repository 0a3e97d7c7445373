#include <doctest/doctest.h>
#include "core/controller/BlockRenderer.h"
#include "core/effects/EffectProcessorChain.h"
#include "core/factory/ModuleRegistry.h"
#include "core/tree/ProcessorIterator.h"
#include "modules/effects/CurveEq.h"
#include "tests/modules/synths/TestSynths.h"
#include "tests/support/Messages.h"
#include "tests/support/RealtimeGuard.h"

using namespace orva;
using namespace orva::test;

namespace
{

/** Puts a value into the signal once. */
struct FaultyEffect : MasterEffectProcessor
{
    explicit FaultyEffect (MainController* controller) : MasterEffectProcessor (controller, "Faulty")    { modChains.finalise(); }

    juce::Identifier getType() const override                       { return "SimpleGain"; }
    juce::String getDescription() const override                    { return "For tests"; }
    bool producesTail() const override                              { return false; }
    void clearTail() override                                       {}

    void processStereo (juce::AudioBuffer<float>& buffer, int start, int) override
    {
        if (fault != 0.0f)
            buffer.setSample (0, start, std::exchange (fault, 0.0f));
    }

    float fault = 0.0f;
};

/** A sine that passes everything which remembers what it has heard. */
struct FaultyInstrument
{
    FaultyInstrument()
    {
        auto added = std::make_unique<SineSynth> (&instance, "Sine", 16);
        auto& effects = *added->getEffectChain().getHandler();
        added->getGainChain()->getHandler()->add (ModuleRegistry::create ("LFO", { &instance, "LFO", 16, Modulation::GainMode }), nullptr);
        root.getHandler()->add (std::move (added), nullptr);

        auto faulty = std::make_unique<FaultyEffect> (&instance);
        effect = faulty.get();
        effects.add (std::move (faulty), nullptr);

        for (const auto* type : { "SimpleReverb", "CurveEq", "SimpleGain", "Saturator" })
            effects.add (ModuleRegistry::create (type, { &instance, type, 16, Modulation::GainMode }), nullptr);

        dynamic_cast<CurveEq*> (Processor::findProcessorWithId (&root, "CurveEq"))->addFilterBand (1000.0, 6.0);
        root.getEffectChain().getHandler()->add (ModuleRegistry::create ("PolyphonicFilter", { &instance, "Filter", 16, Modulation::GainMode }), nullptr);
        instance.prepareForPlayback (48000.0, 512);
    }

    /** Strikes a key, and returns how loud the block is. */
    float play()
    {
        midi.addEvent (juce::MidiMessage::noteOff (1, note), 0);
        midi.addEvent (juce::MidiMessage::noteOn (1, note = 60 + (note + 1) % 12, 1.0f), 0);

        {
            const RealtimeGuard guard ("a block with a fault");
            instance.renderBlock (audio, midi);
        }

        for (int i = 0; i < 2; ++i)
            for (int sample = 0; sample < 512; ++sample)
                numFaults += std::isfinite (audio.getSample (i, sample)) ? 0 : 1;

        return audio.getMagnitude (0, 512);
    }

    InstanceWithModules instance;
    ModulatorSynthChain& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 16));
    FaultyEffect* effect = nullptr;
    juce::AudioBuffer<float> audio { 2, 512 };
    juce::MidiBuffer midi;
    int note = 60, numFaults = 0;
};

} // namespace

TEST_CASE ("a sample that is no number never reaches the host, and the instrument plays on")
{
    for (const auto minimumRate : { 1.0, 96000.0 })
    {
        for (const auto fault : { std::numeric_limits<float>::infinity(), std::numeric_limits<float>::quiet_NaN() })
        {
            CAPTURE (minimumRate);
            CAPTURE (fault);

            FaultyInstrument instrument;
            instrument.instance.getBlockRenderer().setMinimumSampleRate (minimumRate);
            const auto isHeard = [&] { return instrument.play() > 0.01f; };
            REQUIRE (waitUntil (isHeard));

            instrument.effect->fault = fault;
            instrument.play();
            CHECK (instrument.effect->fault == 0.0f);
            CHECK (waitUntil (isHeard));

            for (int i = 0; i < 100; ++i)
                instrument.play();

            CHECK (isHeard());
            CHECK (instrument.numFaults == 0);
        }
    }
}

TEST_CASE ("an attribute that was infinite leaves nothing behind")
{
    FaultyInstrument instrument;
    const auto isHeard = [&] { return instrument.play() > 0.01f; };
    REQUIRE (waitUntil (isHeard));

    for (Processor::Iterator<Processor> modules (&instrument.root); auto* module = modules.getNextProcessor();)
    {
        for (int i = 0; i < module->getNumParameters(); ++i)
        {
            for (const auto fault : { std::numeric_limits<float>::infinity(), -std::numeric_limits<float>::infinity(), 1000.0f })
            {
                CAPTURE (module->getId().toStdString());
                CAPTURE (module->getIdentifierForParameterIndex (i).toString().toStdString());
                CAPTURE (fault);

                const auto before = module->getAttribute (i);
                module->setAttribute (i, fault, juce::dontSendNotification);

                for (int block = 0; block < 5; ++block)
                    instrument.play();

                module->setAttribute (i, before, juce::dontSendNotification);
                CHECK (waitUntil (isHeard));
            }
        }
    }
}
