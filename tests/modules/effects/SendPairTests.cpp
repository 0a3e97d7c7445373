#include <doctest/doctest.h>
#include "core/effects/EffectProcessorChain.h"
#include "core/factory/FactoryType.h"
#include "core/synth/ModulatorSynthChain.h"
#include "modules/Modules.h"
#include "modules/effects/SimpleReverbEffect.h"
#include "tests/support/AddModule.h"
#include "tests/support/Audio.h"
#include "tests/support/HeadlessInstance.h"

using namespace orva;
using test::addModule;

namespace
{
    struct Instrument : test::HeadlessInstance
    {
        Instrument()
        {
            registerModules();
            root = &setRoot (std::make_unique<ModulatorSynthChain> (this, "Root", 8));
        }

        template <class Module = Processor>
        Module& add (Processor& chain, const char* type, const char* id)
        {
            auto& list = dynamic_cast<Chain&> (chain);
            return dynamic_cast<Module&> (addModule (list, type, id));
        }

        /** A short note and what follows it, in blocks. */
        juce::AudioBuffer<float> play (int numBlocks)
        {
            prepareForPlayback (48000.0, 512);
            juce::AudioBuffer<float> block (2, 512), result (2, numBlocks * 512);
            juce::MidiBuffer midi;
            renderBlock (block, midi);    // only wakes the instance

            for (int i = 0; i < numBlocks; ++i)
            {
                midi.clear();

                if (i == 0)
                    midi.addEvent (juce::MidiMessage::noteOn (1, 60, 0.8f), 0);
                else if (i == 10)
                    midi.addEvent (juce::MidiMessage::noteOff (1, 60), 0);

                block.clear();
                renderBlock (block, midi);

                for (int c = 0; c < 2; ++c)
                    result.copyFrom (c, i * 512, block, c, 0, 512);
            }

            return result;
        }

        ModulatorSynthChain* root;
    };

    void route (RoutableProcessor& effect, int firstSource, int firstDestination)
    {
        effect.getMatrix().setSend (firstSource, firstDestination);
        effect.getMatrix().setSend (firstSource + 1, firstDestination + 1);
    }
}

TEST_CASE ("A reverb on a send pair sounds beside the dry signal, and does so again when it is restored")
{
    Instrument dry, wet;
    dry.add (*dry.root, "SineSynth", "Sine");
    auto& synth = wet.add<ModulatorSynth> (*wet.root, "SineSynth", "Sine");
    auto& effects = synth.getEffectChain();
    synth.getMatrix().setNumSourceChannels (4, juce::sendNotification);

    route (wet.add<MasterEffectProcessor> (effects, "RouteFX", "Send"), 0, 2);
    auto& reverb = wet.add<MasterEffectProcessor> (effects, "SimpleReverb", "Reverb");
    reverb.getMatrix().addConnection (2, 2);
    reverb.getMatrix().addConnection (3, 3);
    reverb.setInternalAttribute (SimpleReverbEffect::WetLevel, 1.0f);
    route (wet.add<MasterEffectProcessor> (effects, "RouteFX", "Return"), 2, 0);

    const auto drySound = dry.play (60), wetSound = wet.play (60);

    // The reverb takes longer than the first block to answer.
    for (int i = 0; i < 512; ++i)
        CHECK (wetSound.getSample (0, i) == doctest::Approx (drySound.getSample (0, i)));

    const auto tailStart = 50 * 512, tailLength = 10 * 512;
    CHECK (drySound.getMagnitude (tailStart, tailLength) < 0.00001f);
    CHECK (wetSound.getMagnitude (tailStart, tailLength) > 0.001f);

    Instrument restored;
    restored.root->restoreFromValueTree (wet.root->exportAsValueTree());
    test::checkSameAudio (restored.play (60), wetSound);
}
