#include "tests/units/ModulePlayer.h"

#include <doctest/doctest.h>
#include "core/data/AudioSampleProcessor.h"
#include "core/data/SliderPackProcessor.h"
#include "core/effects/EffectProcessorChain.h"
#include "core/factory/FactoryType.h"
#include "core/macros/MacroManager.h"
#include "core/macros/MidiControllerAutomationHandler.h"
#include "core/midi/MidiProcessorChain.h"
#include "core/modulation/ModulatorChain.h"
#include "core/tree/ScriptModule.h"
#include "modules/Modules.h"
#include "modules/effects/CurveEq.h"
#include "modules/modulators/MPEModulator.h"
#include "sampler/ModulatorSampler.h"
#include "sampler/Sampler.h"
#include "sampler/maps/SampleMap.h"
#include "scripting/Scripting.h"
#include "tests/support/AddModule.h"
#include "tests/support/Audio.h"
#include "tests/support/TestHome.h"

namespace orva::units
{

namespace
{
    /** Its notes sound like what goes into the player, as loud as their velocity. */
    struct InputSynth : ModulatorSynth
    {
        struct Sound : ModulatorSynthSound {};

        struct Voice : ModulatorSynthVoice
        {
            explicit Voice (InputSynth& s) : ModulatorSynthVoice (&s), synth (s) {}

            void calculateBlock (int start, int num) override
            {
                voiceBuffer.copyFrom (0, start, (*synth.input)->getReadPointer (0, start), num, getCurrentEvent().getFloatVelocity());
                finishMonoBlock (start, num);
            }

            InputSynth& synth;
        };

        InputSynth (MainController* controller, const juce::AudioBuffer<float>* const* i) : ModulatorSynth (controller, "Input", 8), input (i)
        {
            finaliseModulationChains();

            for (int v = 0; v < 8; ++v)
                addVoice (new Voice (*this));

            addSound (new Sound());
            insertDefaultEnvelope();
        }

        juce::Identifier getType() const override           { return "Input"; }
        juce::String getDescription() const override        { return "For tests"; }

        const juce::AudioBuffer<float>* const* input;
    };

    ControllerParts makeParts()
    {
        registerModules();
        registerSampler();
        registerScripting();

        ControllerParts parts;
        addSamplerParts (parts);
        return parts;
    }

    template <typename Function>
    juce::String writeSound (double seconds, Function&& f)
    {
        constexpr auto rate = 32000.0;      // no host's
        juce::AudioBuffer<float> audio (1, juce::roundToInt (seconds * rate));

        for (int i = 0; i < audio.getNumSamples(); ++i)
            audio.setSample (0, i, static_cast<float> (f (i / rate)));

        const auto file = test::testHome().getChildFile ("sound.wav");
        test::writeWav (file, audio, rate);
        return file.getFullPathName();
    }

    void setAttribute (Processor& module, const juce::String& name, double value)
    {
        module.setAttribute (indexOfAttribute (module, name), static_cast<float> (value), juce::dontSendNotification);
    }
}

ModulePlayer::ModulePlayer (const juce::String& type, double r, int size, Place place)
    : Player (r, size), instance (makeParts()), root (instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 64)))
{
    setAttribute (root, "Gain", 1.0);
    instance.setHostBpm (120.0);
    instance.setNonRealtime (true);
    addModule (type, place);
    giveSound();
}

void ModulePlayer::addModule (const juce::String& type, Place place)
{
    const auto isSynth = root.getFactoryType()->indexOfType (type) >= 0;

    if (isSynth || place == Place::pitch)
        test::addModule (root, isSynth ? type : "SineSynth", "Synth");
    else
        root.getHandler()->add (std::make_unique<InputSynth> (&instance, &input), nullptr);

    auto& synth = dynamic_cast<ModulatorSynth&> (*root.getHandler()->getProcessor (0));
    auto& gains = *synth.getGainChain();
    setAttribute (synth, "Gain", 1.0);

    for (const auto* name : { "Attack", "Release" })
        setAttribute (*gains.getHandler()->getProcessor (0), name, 0.0);

    module = isSynth || type == "Input" ? &synth : nullptr;

    for (Chain* chain : std::initializer_list<Chain*> { place == Place::pitch ? synth.getPitchChain() : &gains, &synth.getEffectChain(), &synth.getMidiProcessorChain() })
        if (module == nullptr && chain->getFactoryType()->indexOfType (type) >= 0)
            module = &test::addModule (*chain, type, type);

    REQUIRE (module != nullptr);

    if (place == Place::level && dynamic_cast<EnvelopeModulator*> (module) != nullptr && type != "MPEModulator")
        gains.getHandler()->remove (gains.getHandler()->getProcessor (0));
}

/** What some modules need to be heard. */
void ModulePlayer::giveSound()
{
    const auto type = module->getType();

    if (auto* sampler = dynamic_cast<ModulatorSampler*> (module))
    {
        const auto file = writeSound (3.0, [] (double t) { return 0.5 * std::sin (juce::MathConstants<double>::twoPi * 440.0 * t); });
        sampler->loadEmbeddedValueTree ({ "samplemap", { { "ID", "map" }, { "SaveMode", 0 } }, { { "sample", { { "FileName", file }, { "Root", 69 }, { "LoKey", 0 }, { "HiKey", 127 }, { "LoVel", 0 }, { "HiVel", 127 }, { "RRGroup", 1 } } } } });
    }
    else if (auto* player = dynamic_cast<AudioSampleProcessor*> (module))
    {
        player->setLoadedFile (type == juce::Identifier ("Convolution") ? writeSound (0.1, [] (double t) { return t == 0.001 ? 1.0 : 0.0; })
                             : type == juce::Identifier ("AudioLooper") ? writeSound (2.0, [] (double t) { return 0.5 * t; })           // how high it is tells where it plays
                                                                        : writeSound (2.0, [] (double t) { return t < 1.0 ? 0.0 : 1.0; }));
    }
    else if (auto* mpe = dynamic_cast<MPEModulator*> (module))
    {
        auto& data = instance.getMacroManager().getMidiControlAutomationHandler().getMPEData();
        data.setMpeMode (true);
        data.addConnection (mpe, juce::dontSendNotification);
    }
    else if (auto* eq = dynamic_cast<CurveEq*> (module))
    {
        eq->addFilterBand (1000.0, 0.0f);
    }
    else if (type == juce::Identifier ("HarmonicFilter") || type == juce::Identifier ("HarmonicFilterMono"))
    {
        dynamic_cast<SliderPackProcessor&> (*module).getSliderPackData (0)->setValue (0, 12.0f, juce::dontSendNotification);
    }
    else if (type == juce::Identifier ("SynthGroup"))
    {
        auto& child = dynamic_cast<ModulatorSynth&> (test::addModule (dynamic_cast<Chain&> (*module), "SineSynth", "Child"));
        child.getGainChain()->getHandler()->clear();
    }
}

//==============================================================================
void ModulePlayer::set (const juce::String& setting, double value)
{
    if (setting == "Tempo of host")
        return instance.setHostBpm (value);

    if (setting == "Intensity")
        return dynamic_cast<Modulation&> (*module).setIntensity (static_cast<float> (value));

    for (int i = 0; i < module->getNumChildProcessors(); ++i)
        if (auto* chain = module->getChildProcessor (i); chain->getId() == setting)
            return dynamic_cast<Modulation&> (test::addModule (dynamic_cast<Chain&> (*chain), "Constant", "Factor")).setIntensity (static_cast<float> (1.0 - value));

    if (auto* sampler = dynamic_cast<ModulatorSampler*> (module); sampler != nullptr && indexOfAttribute (*sampler, setting) < 0)
    {
        sampler->getSampleMap().getData().getChild (0).setProperty (setting, value, nullptr);
        return;
    }

    const auto index = setting.startsWithChar ('#') ? setting.substring (1).getIntValue() : indexOfAttribute (*module, setting);
    INFO (module->getId(), ".", setting);
    REQUIRE (index >= 0);
    module->setAttribute (index, static_cast<float> (value), juce::dontSendNotification);
}

void ModulePlayer::process (juce::AudioBuffer<float>& block)
{
    if (! std::exchange (isPrepared, true))
        instance.prepareForPlayback (rate, blockSize);

    const auto signal = block;
    input = &signal;
    block.clear();
    instance.renderBlock (block, midi);
    midi.clear();
}

} // namespace orva::units
