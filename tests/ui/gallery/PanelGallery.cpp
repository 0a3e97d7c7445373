#include "core/controller/MainController.h"
#include "core/effects/EffectProcessorChain.h"
#include "core/macros/MacroManager.h"
#include "core/midi/MidiProcessorChain.h"
#include "core/modulation/ModulatorChain.h"
#include "modules/effects/CurveEq.h"
#include "modules/midi/MidiPlayer.h"
#include "modules/modulators/AhdsrEnvelope.h"
#include "modules/modulators/LfoModulator.h"
#include "tests/support/Messages.h"
#include "tests/ui/gallery/Gallery.h"
#include "ui/tiles/JSONEditor.h"

using namespace orva;

namespace
{
    /** Panels that the instrument's modules are connected to. */
    struct PanelGallery : public test::Gallery
    {
        PanelGallery (int width, int height) : Gallery (width, height)
        {
            auto equaliser = std::make_unique<CurveEq> (&instance, "Eq");
            equaliser->prepareToPlay (44100.0, 512);
            eq = equaliser.get();
            instance.root.getEffectChain().getHandler()->add (std::move (equaliser), nullptr);

            auto& modulators = dynamic_cast<ModulatorChain&> (*instance.sine.getChildProcessor (ModulatorSynth::GainModulation));
            modulators.getHandler()->add (std::make_unique<AhdsrEnvelope> (&instance, "Envelope", 8, Modulation::GainMode), nullptr);
            modulators.getHandler()->add (std::make_unique<LfoModulator> (&instance, "Lfo", Modulation::GainMode), nullptr);
        }

        FloatingTile& addPanel (juce::Rectangle<int> area, const char* type, const char* settings = "{}")
        {
            auto json = juce::JSON::fromString (settings);
            json.getDynamicObject()->setProperty ("Type", type);
            return add<FloatingTile> (area, &instance, nullptr, json);
        }

        CurveEq* eq;
    };
}

TEST_CASE ("gallery: panels that show a module")
{
    PanelGallery gallery (660, 330);
    gallery.eq->addFilterBand (200.0, 9.0);
    gallery.eq->addFilterBand (3000.0, -6.0);
    gallery.eq->setAttribute (2 * CurveEq::BandOffset - 1, 3.0f, juce::dontSendNotification);

    gallery.addPanel ({ 20, 20, 300, 180 }, "DraggableFilterPanel", R"({"ProcessorId": "Eq"})");
    gallery.addPanel ({ 340, 20, 140, 80 }, "FilterDisplay", R"({"ProcessorId": "Eq"})");
    gallery.addPanel ({ 500, 20, 140, 80 }, "AHDSRGraph", R"({"ProcessorId": "Envelope"})");
    gallery.addPanel ({ 340, 120, 140, 80 }, "TableEditor", R"({"ProcessorId": "Lfo", "Index": 0})");
    gallery.addPanel ({ 500, 120, 140, 80 }, "SliderPackEditor", R"({"ProcessorId": "Lfo"})");
    gallery.addPanel ({ 20, 220, 300, 90 }, "Plotter", R"({"ProcessorId": "Lfo"})");
    test::pumpMessages (60);
    gallery.check ("connected_panels");
}

TEST_CASE ("gallery: tables of what moves what")
{
    PanelGallery gallery (820, 200);
    auto& macros = gallery.instance.getMacroManager();
    macros.setEnabledOnFrontend (true);
    auto& macro = *macros.getMacroChain()->getMacroControlData (0);
    macro.addParameter (&gallery.instance.sine, SineSynth::SaturationAmount, "SaturationAmount", { 0.0, 1.0 });
    macro.addParameter (&gallery.instance.sine, ModulatorSynth::Balance, "Balance", { -1.0, 1.0, 0.01 });
    macros.getMidiControlAutomationHandler().assignController (&gallery.instance.sine, ModulatorSynth::Gain, { 0.0, 1.0 }, 74);

    gallery.addPanel ({ 20, 20, 380, 160 }, "FrontendMacroPanel");
    gallery.addPanel ({ 420, 20, 380, 160 }, "MidiLearnPanel");
    gallery.check ("connection_tables");
}

TEST_CASE ("gallery: settings")
{
    PanelGallery gallery (860, 400);
    gallery.addPanel ({ 20, 20, 360, 360 }, "CustomSettings", R"({"SampleLocation": false})");
    gallery.addPanel ({ 400, 20, 200, 360 }, "MidiChannelList");
    gallery.addPanel ({ 620, 20, 220, 60 }, "MidiSources");
    gallery.addPanel ({ 620, 100, 220, 30 }, "PerformanceLabel");
    gallery.addPanel ({ 620, 150, 100, 28 }, "ActivityLed");
    gallery.addPanel ({ 740, 150, 100, 28 }, "PopupButton", R"({"ButtonText": "More"})");
    gallery.addPanel ({ 620, 200, 220, 70 }, "Note", R"({"Text": "Soft mallets,\nplayed in a barn"})");
    gallery.addPanel ({ 620, 290, 220, 90 }, "TooltipPanel");
    gallery.check ("settings");
}

TEST_CASE ("gallery: tabs, and a layout that is being edited")
{
    PanelGallery gallery (660, 520);
    gallery.addPanel ({ 20, 20, 300, 180 }, "Tabs", R"({"CurrentTab": 0, "Content": [{"Type": "MidiChannelList", "Title": "Channels"}, {"Type": "Note", "Title": "Notes"}]})");
    gallery.addPanel ({ 340, 20, 300, 180 }, "HorizontalTile", R"({"Content": [{"Type": "Note", "Title": "Notes"}, {"Type": "Keyboard"}]})").setLayoutModeEnabled (true);
    gallery.add<JSONEditor> ({ 20, 220, 300, 280 }, *gallery.addPanel ({ 340, 220, 300, 280 }, "MidiChannelList").getContent());
    gallery.check ("layouts");
}

TEST_CASE ("gallery: panels of instrument makers")
{
    PanelGallery gallery (860, 480);
    gallery.instance.root.getMidiProcessorChain().getHandler()->add (std::make_unique<MidiPlayer> (&gallery.instance, "Player"), nullptr);

    gallery.addPanel ({ 20, 20, 400, 40 }, "MidiOverlayPanel", R"({"ProcessorId": "Player", "Index": 0})");
    gallery.addPanel ({ 20, 80, 400, 92 }, "MidiOverlayPanel", R"({"ProcessorId": "Player", "Index": 2})");
    gallery.addPanel ({ 440, 20, 400, 28 }, "ExpansionEditBar");
    gallery.addPanel ({ 440, 68, 400, 104 }, "AudioFilePool");
    gallery.addPanel ({ 20, 192, 400, 268 }, "RLottieDevPanel");
    gallery.addPanel ({ 440, 192, 400, 154 }, "MarkdownPanel");
    gallery.addPanel ({ 440, 366, 400, 94 }, "AboutPagePanel", R"({"ShowVersion": false, "BuildDate": false, "CopyrightNotice": "Made by hand"})");
    gallery.check ("maker_panels");
}
