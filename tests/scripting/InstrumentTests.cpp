/*
 * Checks that the module registry, the menus and the saved trees agree with each other. Instrument
 * registers all modules, fills the pool of sample maps and restores a chain from a preset tree.
 * The first test creates one module of each registered type and looks for it in a menu and in the
 * preset. The second restores and exports an instrument, compares both trees with findMissing, and
 * then restores the export once more to see that nothing changes.
 */
#include "AllModulesData.h"
#include "ProductData.h"
#include "core/controller/SampleManager.h"
#include "core/effects/EffectProcessor.h"
#include "core/factory/ModuleFactories.h"
#include "core/factory/ModuleRegistry.h"
#include "core/midi/MidiProcessor.h"
#include "core/midi/MidiProcessorFactoryType.h"
#include "core/modulation/EnvelopeModulator.h"
#include "core/modulation/TimeVariantModulator.h"
#include "core/modulation/VoiceStartModulator.h"
#include "core/pools/FrontendHandler.h"
#include "core/pools/PoolCollection.h"
#include "core/pools/PoolDataProvider.h"
#include "core/synth/ModulatorSynthChain.h"
#include "core/tree/ProcessorIterator.h"
#include "modules/Modules.h"
#include "sampler/Sampler.h"
#include "scripting/Scripting.h"
#include "scripting/processors/JavascriptProcessor.h"
#include "tests/scripting/EmbeddedInstrument.h"
#include "tests/support/HeadlessInstance.h"

#include <doctest/doctest.h>

using namespace orva;

namespace
{

// Called in the initialiser list of Instrument, because the base class takes the finished parts
// when it is constructed.
ControllerParts makeParts()
{
    ControllerParts parts;
    addSamplerParts (parts);
    return parts;
}

struct Instrument : test::HeadlessInstance
{
    explicit Instrument (const juce::ValueTree& preset, const juce::ValueTree& scripts = {}) : HeadlessInstance (makeParts()), tree (preset)
    {
        // Scripts, module types and sample maps are put in place first, so that they are known
        // when restoreFromValueTree meets their names in the tree.
        setExternalScripts (scripts);
        registerModules();
        registerSampler();
        registerScripting();

        auto& sampleMaps = getSampleManager().getFileHandler().getPoolCollection().getPool<juce::ValueTree>();
        // With false the stream reads the embedded bytes in place instead of copying them.
        REQUIRE (sampleMaps.getDataProvider().restorePool (std::make_unique<juce::MemoryInputStream> (product::sampleMaps.data, product::sampleMaps.size, false)).wasOk());

        // setRoot takes the chain over, so root is a plain pointer that is valid as long as the
        // instance keeps it.
        root = &setRoot (std::make_unique<ModulatorSynthChain> (this, tree["ID"].toString(), 64));
        root->restoreFromValueTree (tree);
        prepareForPlayback (48000.0, 512);
    }

    // Shares its nodes with the tree that was passed, as copies of a ValueTree do. Tests compare
    // exports with it.
    juce::ValueTree tree;
    ModulatorSynthChain* root;
};

bool isSameValue (const juce::String& a, const juce::String& b)
{
    // Numbers may be written differently: "0.5" and "0.50001" are the same here, "0.5" and "0.51"
    // are not. Without the search for digits any two words would match, since both read as 0.
    return a == b || (b.containsAnyOf ("0123456789") && std::abs (a.getDoubleValue() - b.getDoubleValue()) < 1.0e-4);
}

bool isSameChild (const juce::ValueTree& a, const juce::ValueTree& b)
{
    // Two children without an ID match by their type alone, as both give an empty value.
    return a.hasType (b.getType()) && a["ID"] == b["ID"];
}

/** Names the first thing that stands in the second tree, which may leave defaults out, but not in the first one. What editors
    show isn't restored. */
juce::String findMissing (const juce::ValueTree& whole, const juce::ValueTree& part)
{
    if (part.hasType ("EditorStates"))
        return {};

    const auto name = part.getType() + " " + part["ID"].toString();

    for (int i = 0; i < part.getNumProperties(); ++i)
        if (const auto property = part.getPropertyName (i); ! isSameValue (whole[property].toString(), part[property].toString()))
            return name + ": " + property + " is " + whole[property].toString();

    // Goes forward through the children of the first tree and doesn't turn back, so order counts.
    // With A, B, C in the whole, a part with A, C passes and skips B, but C, A fails at A.
    int position = 0;

    for (const auto& child : part)
    {
        while (position < whole.getNumChildren() && ! isSameChild (whole.getChild (position), child))
            ++position;

        if (position == whole.getNumChildren())
            return name + " has no " + child.getType() + " " + child["ID"].toString();

        // The increment uses up the matched child, so two equal siblings in the part need two in
        // the whole.
        if (const auto missing = findMissing (whole.getChild (position++), child); missing.isNotEmpty())
            return missing;
    }

    return {};
}

/** A list from which users choose modules, and what may stand in it. */
struct Menu
{
    template <class Kind, class Factory, class... Arguments>
    static Menu create (Arguments... arguments)
    {
        // The factories are only asked for their types, so they get no processor as owner. The
        // lambda captures nothing, which lets it become the plain function pointer that fits
        // holds.
        return { std::make_unique<Factory> (arguments..., nullptr), [] (Processor& p) { return dynamic_cast<Kind*> (&p) != nullptr; } };
    }

    std::unique_ptr<FactoryType> factory;
    bool (*fits) (Processor&);
};

bool holdsModule (const juce::ValueTree& tree, const juce::String& type)
{
    return tree["Type"] == type || std::any_of (tree.begin(), tree.end(), [&] (const auto& child) { return holdsModule (child, type); });
}

} // namespace

TEST_CASE ("every registered module stands in the menu of its kind, and in the test instrument")
{
    Instrument instrument (test::expandPreset (allmodules::preset));
    const auto mode = Modulation::GainMode;

    const Menu menus[]
    {
        Menu::create<MidiProcessor, MidiProcessorFactoryType>(),
        Menu::create<VoiceStartModulator, VoiceStartModulatorFactoryType> (1, mode),
        Menu::create<TimeVariantModulator, TimeVariantModulatorFactoryType> (mode),
        Menu::create<EnvelopeModulator, EnvelopeModulatorFactoryType> (1, mode),
        Menu::create<EffectProcessor, EffectProcessorChainFactoryType> (1),
        Menu::create<ModulatorSynth, ModulatorSynthChainFactoryType> (1)
    };

    for (const auto& type : ModuleRegistry::getTypes())
    {
        CAPTURE (type.toStdString());
        const auto module = ModuleRegistry::create (type, { &instrument, type, 1, mode });

        // One menu has to satisfy both conditions: a type that is listed in the menu of another
        // kind doesn't pass.
        CHECK (std::any_of (std::begin (menus), std::end (menus), [&] (auto& menu) { return menu.fits (*module) && menu.factory->indexOfType (type) >= 0; }));
        CHECK (holdsModule (instrument.tree, type));
    }
}

TEST_CASE ("instruments: a module tree that was restored is exported as it was")
{
    for (const auto& [preset, files] : { std::pair (&product::preset, &product::externalFiles), std::pair (&allmodules::preset, &allmodules::externalFiles) })
    {
        const auto scripts = test::expandScripts (*files);
        Instrument original (test::expandPreset (*preset), scripts);
        const auto exported = original.root->exportAsValueTree();
        CHECK (findMissing (exported, original.tree).toStdString() == "");

        // Comparing trees says nothing about whether scripts ran, so each script module is asked
        // for its last result. Success has an empty message.
        for (TypedProcessorList<JavascriptProcessor> modules (original.root); auto* module = modules.getNextProcessor();)
            CHECK (module->getLastResult().getErrorMessage().toStdString() == "");

        Instrument restored (exported, scripts);
        // Both trees are exports now, so neither may leave anything out and the strict comparison
        // applies.
        CHECK (restored.root->exportAsValueTree().isEquivalentTo (exported));
    }
}
