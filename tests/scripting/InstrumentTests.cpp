#include "AllModulesData.h"
#include "ProductData.h"
#include "base/compression/Dictionaries.h"
#include "core/synth/ModulatorSynthChain.h"
#include "modules/Modules.h"
#include "sampler/Sampler.h"
#include "scripting/Scripting.h"
#include "tests/support/HeadlessInstance.h"

#include <doctest/doctest.h>

using namespace orva;

namespace
{

ControllerParts makeParts()
{
    ControllerParts parts;
    addSamplerParts (parts);
    return parts;
}

struct Instrument : test::HeadlessInstance
{
    explicit Instrument (const EmbeddedFile& preset) : HeadlessInstance (makeParts())
    {
        registerModules();
        registerSampler();
        registerScripting();
        zstd::ZCompressor<PresetDictionaryProvider> compressor;
        REQUIRE (compressor.expand (juce::MemoryBlock (preset.data, preset.size), tree).wasOk());

        root = &setRoot (std::make_unique<ModulatorSynthChain> (this, tree["ID"].toString(), 64));
        root->restoreFromValueTree (tree);
        prepareForPlayback (48000.0, 512);
        play (0, 0);    // the first block only wakes the instance
    }

    /** The loudest sample of half a second after a note. */
    float play (int note, int velocity)
    {
        juce::AudioBuffer<float> audio (2, 512);
        juce::MidiBuffer midi;
        midi.addEvent (juce::MidiMessage::allNotesOff (1), 0);
        midi.addEvent (juce::MidiMessage::noteOn (1, note, (juce::uint8) velocity), 64);
        float peak = 0.0f;

        for (int i = 0; i < 48; ++i)
        {
            renderBlock (audio, midi);
            peak = juce::jmax (peak, audio.getMagnitude (0, 512));
        }

        return peak;
    }

    juce::ValueTree tree;
    ModulatorSynthChain* root;
};

/** Numbers may differ in how they are written. */
bool isSame (const juce::ValueTree& a, const juce::ValueTree& b)
{
    if (a.getType() != b.getType() || a.getNumProperties() != b.getNumProperties() || a.getNumChildren() != b.getNumChildren())
        return false;

    for (int i = 0; i < a.getNumProperties(); ++i)
    {
        const auto name = a.getPropertyName (i);
        const auto first = a[name].toString(), second = b[name].toString();

        if (first != second && (! second.containsAnyOf ("0123456789") || std::abs (first.getDoubleValue() - second.getDoubleValue()) > 1.0e-4))
            return false;
    }

    for (int i = 0; i < a.getNumChildren(); ++i)
        if (! isSame (a.getChild (i), b.getChild (i)))
            return false;

    return true;
}

} // namespace

TEST_CASE ("instruments: a module tree that was restored is exported as it was")
{
    for (const auto* preset : { &product::preset, &allmodules::preset })
    {
        Instrument instrument (*preset);
        CHECK (isSame (instrument.root->exportAsValueTree(), instrument.tree));
    }
}

TEST_CASE ("the product: louder keys sound louder, and no single note comes near the limit")
{
    for (const auto note : { 28, 60, 100 })
    {
        CAPTURE (note);
        Instrument instrument (product::preset);
        const auto soft = instrument.play (note, 20);
        const auto hard = instrument.play (note, 127);
        CHECK (soft > 0.01f);
        CHECK (hard > 2.0f * soft);
        CHECK (hard < 0.5f);
    }
}
