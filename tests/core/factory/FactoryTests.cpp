#include <doctest/doctest.h>
#include <juce_gui_basics/juce_gui_basics.h>
#include "core/factory/Constrainers.h"
#include "core/factory/ModuleFactories.h"
#include "core/factory/ValueText.h"

using namespace orva;

namespace
{
    /** The items in their order, with the names of the sub-menus: "Envelopes/AHDSR Envelope 21". */
    juce::StringArray describe (const juce::PopupMenu& menu, const juce::String& group = {})
    {
        juce::StringArray items;

        for (juce::PopupMenu::MenuItemIterator i (menu); i.next();)
            if (const auto& item = i.getItem(); item.subMenu != nullptr)
                items.addArray (describe (*item.subMenu, item.text + "/"));
            else
                items.add (group + item.text + " " + juce::String (item.itemID));

        return items;
    }
}

TEST_CASE ("The menu of a modulator chain offers each allowed type in its group, by its number")
{
    NoMidiInputConstrainer needsNoNotes;

    for (const auto isContainer : { false, true })
    {
        CAPTURE (isContainer);
        ModulatorChainFactoryType factory (1, Modulation::GainMode, nullptr);

        if (isContainer)
            factory.setConstrainer (&needsNoNotes);

        constexpr int firstId = 5;
        juce::PopupMenu menu;
        const auto nextId = factory.fillTypeMenu (menu, firstId);
        const auto items = describe (menu);
        const auto types = factory.getAllowedTypes();
        REQUIRE (items.size() == types.size());
        CHECK (nextId == firstId + types.size());

        for (int i = 0; i < types.size(); ++i)
            CHECK (items[i].endsWith ("/" + types[i].displayName + " " + juce::String (firstId + i)));

        const auto all = items.joinIntoString ("\n");
        CHECK (all.contains ("TimeVariant/LFO Modulator"));
        CHECK (all.contains ("VoiceStart/Velocity Modulator") != isContainer);
        CHECK (all.contains ("Envelopes/AHDSR Envelope") != isContainer);
        CHECK (factory.indexOfType ("SineSynth") == -1);
    }
}

TEST_CASE ("Constrainers refuse their types")
{
    NoMidiInputConstrainer noVoices;
    SynthGroupConstrainer noContainers;
    NoGlobalEnvelopeConstrainer noGlobalEnvelopes;

    struct Case { const FactoryType::Constrainer& constrainer; const char* type; bool allowed; };

    for (const auto& c : std::initializer_list<Case> {
             { noVoices, "PolyphonicFilter", true }, { noVoices, "HarmonicFilter", false }, { noVoices, "HarmonicFilterMono", false }, { noVoices, "AHDSR", false },
             { noContainers, "StreamingSampler", true }, { noContainers, "SynthChain", false }, { noContainers, "SynthGroup", false },
             { noGlobalEnvelopes, "GlobalTimeVariantModulator", true }, { noGlobalEnvelopes, "GlobalEnvelopeModulator", false } })
    {
        CAPTURE (std::string (c.type));
        CHECK (c.constrainer.allowsType (c.type) == c.allowed);
    }
}

TEST_CASE ("Values as text")
{
    CHECK (gainValueToDecibelText (0.5f) == "-6.0 dB");
    CHECK (gainValueToDecibelText (0.000001f) == "-100.0 dB");
    CHECK (gainValueToDecibelText (-1.0f) == "-100.0 dB");
    CHECK (pitchValueToSemitoneText (-0.5f) == "-6.00 st");
    CHECK (valueToPercentText (0.5f) == "50%");
    CHECK (valueToMidiText (0.5f) == "64");
}
