#include <doctest/doctest.h>
#include <juce_gui_basics/juce_gui_basics.h>
#include "core/factory/Constrainers.h"
#include "core/factory/ModuleFactories.h"
#include "core/factory/ValueText.h"

using namespace orva;

namespace
{
    /** The ids of the items and the names of the sub-menus, in order: "VoiceStart(1 2) ...". */
    juce::String describe (const juce::PopupMenu& menu)
    {
        juce::StringArray texts;

        for (juce::PopupMenu::MenuItemIterator i (menu); i.next();)
        {
            const auto& item = i.getItem();
            texts.add (item.subMenu != nullptr ? item.text + "(" + describe (*item.subMenu) + ")" : juce::String (item.itemID));
        }

        return texts.joinIntoString (" ");
    }
}

TEST_CASE ("A modulator chain's factory numbers its types through")
{
    ModulatorChainFactoryType factory (1, Modulation::GainMode, nullptr);
    CHECK (factory.getAllTypes().size() == 22);
    CHECK (factory.indexOfType ("Constant") == 0);
    CHECK (factory.indexOfType ("LFO") == 8);
    CHECK (factory.indexOfType ("SimpleEnvelope") == 16);
    CHECK (factory.indexOfType ("SineSynth") == -1);

    juce::PopupMenu menu;
    CHECK (factory.fillTypeMenu (menu, 1) == 23);
    CHECK (describe (menu) == "VoiceStart(1 2 3 4 5 6 7 8) TimeVariant(9 10 11 12 13 14 15 16) Envelopes(17 18 19 20 21 22)");
}

TEST_CASE ("A container's gain chain offers only what needs no notes")
{
    NoMidiInputConstrainer constrainer;
    ModulatorChainFactoryType factory (1, Modulation::GainMode, nullptr);
    factory.setConstrainer (&constrainer);

    juce::PopupMenu menu;
    CHECK (factory.fillTypeMenu (menu, 5) == 13);
    CHECK (describe (menu) == "VoiceStart() TimeVariant(5 6 7 8 9 10 11 12) Envelopes()");
    CHECK (factory.getNumAllowedTypes() == 8);
}

TEST_CASE ("Constrainers refuse their types")
{
    NoMidiInputConstrainer noVoices;
    SynthGroupConstrainer noContainers;
    NoGlobalEnvelopeConstrainer noGlobalEnvelopes;

    struct Case { const FactoryType::Constrainer& constrainer; const char* type; bool allowed; };

    for (const auto& c : std::initializer_list<Case> {
             { noVoices, "PolyphonicFilter", true }, { noVoices, "HarmonicFilter", false }, { noVoices, "AHDSR", false },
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
