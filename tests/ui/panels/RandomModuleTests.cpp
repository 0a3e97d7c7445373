#include <doctest/doctest.h>

#include "base/system/WindowManagerNames.h"
#include "core/factory/FactoryType.h"
#include "core/macros/MacroManager.h"
#include "core/threads/GlobalAsyncModuleHandler.h"
#include "core/tree/ChainHandler.h"
#include "core/tree/ProcessorIterator.h"
#include "modules/Modules.h"
#include "tests/support/OffscreenWindow.h"
#include "tests/support/RandomTest.h"
#include "tests/ui/WidgetTestInstance.h"
#include "tests/ui/windows/BusyScript.h"
#include "ui/tiles/FloatingTile.h"

using namespace orva;

namespace
{
    /** Before JUCE looks for the names. */
    [[maybe_unused]] const auto isReadyForWindows = [] { orva::registerWindowManagerNames(); return true; }();

    struct Shown
    {
        const char* chain;      // where the module lives
        const char* type;       // also its id
        const char* panel;
        int index;
    };

    constexpr Shown shown[]
    {
        { "FX",             "CurveEq",  "DraggableFilterPanel", -1 },
        { "FX",             "CurveEq",  "FilterDisplay",        -1 },
        { "FX",             "Analyser", "AudioAnalyser",        0 },
        { "FX",             "Analyser", "AudioAnalyser",        2 },
        { "GainModulation", "AHDSR",    "AHDSRGraph",           -1 },
        { "GainModulation", "LFO",      "Plotter",              -1 },
        { "GainModulation", "LFO",      "SliderPackEditor",     -1 },
        { "GainModulation", "LFO",      "TableEditor",          0 },
        { "GainModulation", "LFO",      "Waveform",             0 },
        { "GainModulation", "Velocity", "TableEditor",          0 },
        { "GainModulation", "AHDSR",    "FrontendMacroPanel",   -1 },
        { "GainModulation", "LFO",      "MidiLearnPanel",       -1 }
    };

    /** Panels that open menus, which need a display. */
    constexpr Shown shownOnDisplays[]
    {
        { "GainModulation", "MPEModulator", "MPEPanel",         -1 },
        { "Midi Processor", "MidiPlayer",   "MidiOverlayPanel", 2 },
        { "GainModulation", "LFO",          "CustomSettings",   -1 }
    };

    /** CTest runs the test twice more: as "ui_mouse" on a bare display, and as "ui_windows" with a window manager. */
    bool hasDisplay()       { return ! juce::Desktop::getInstance().getDisplays().displays.isEmpty(); }

    /** A synthesiser whose modules come and go, with a panel for each. */
    struct ShownInstrument : public test::PlayedInstrument
    {
        ShownInstrument()
        {
            registerModules();
            panels.assign (std::begin (shown), std::end (shown));

            if (hasDisplay())
                panels.insert (panels.end(), std::begin (shownOnDisplays), std::end (shownOnDisplays));

            macros.setEnabledOnFrontend (true);
            macros.getMidiControlAutomationHandler().getMPEData().setMpeMode (true);

            for (size_t i = 0; i < panels.size(); ++i)
            {
                tiles.push_back (std::make_unique<FloatingTile> (&instance, nullptr));
                board.addAndMakeVisible (*tiles.back());
                tiles.back()->setBounds ((int) i % 4 * 200, (int) i / 4 * 120, 200, 120);
                add (panels[i]);
                connect (i);
            }
        }

        int numOutputs() const override                                  { return 2; }
        void prepare (double sampleRate, int largestBlock) override      { instance.prepareForPlayback (sampleRate, largestBlock); }
        void process (juce::AudioBuffer<float>& audio, juce::MidiBuffer& midi) override    { instance.renderBlock (audio, midi); }

        Processor* find (const char* id)    { return Processor::findProcessorWithId (&instance.root, id); }

        void add (const Shown& s)
        {
            auto* chain = dynamic_cast<Chain*> (Processor::findProcessorWithId (find ("Sine"), s.chain));

            if (chain == nullptr || find (s.type) != nullptr)
                return;

            auto module = chain->getFactoryType()->createProcessorByType (s.type, s.type);
            REQUIRE (module != nullptr);

            auto* added = module.release();
            instance.getGlobalAsyncModuleHandler().addAsync (added, [chain, added] (Processor*)
            {
                chain->getHandler()->add (std::unique_ptr<Processor> (added), nullptr);
                return SafeFunctionCall::Status::OK;
            });
        }

        void remove (Processor* module)
        {
            if (module != nullptr)
                instance.getGlobalAsyncModuleHandler().removeAsync (module, [] (Processor* p)
                {
                    auto removed = dynamic_cast<Chain*> (p->getParentProcessor())->getHandler()->remove (p);
                    return removed.release() != nullptr ? SafeFunctionCall::Status::OK : SafeFunctionCall::Status::cancelled;
                });
        }

        void connect (size_t i)
        {
            auto* layout = new juce::DynamicObject();
            const juce::var holder (layout);
            layout->setProperty ("Type", panels[i].panel);
            layout->setProperty ("ProcessorId", panels[i].type);
            layout->setProperty ("Index", panels[i].index);
            tiles[i]->setContent (holder);
        }

        size_t choose (juce::Random& random) const          { return (size_t) random.nextInt ((int) panels.size()); }
        Processor* findAny (juce::Random& random)           { return find (panels[choose (random)].type); }

        /** A macro and a controller move the module from now on. */
        void assign (juce::Random& random)
        {
            if (auto* module = findAny (random))
            {
                macros.getMacroChain()->getMacroControlData (random.nextInt (8))->addParameter (module, 0, "First", { 0.0, 1.0 });
                macros.getMidiControlAutomationHandler().assignController (module, 0, { 0.0, 1.0 }, random.nextInt (128));
            }
        }

        juce::Point<float> choosePlace (juce::Random& random) const
        {
            return { (float) random.nextInt (board.getWidth()), (float) random.nextInt (board.getHeight()) };
        }

        /** A menu that is open takes the mouse: something in it is chosen first. */
        void drag (juce::Random& random, bool isClick)
        {
            using Modifiers = juce::ModifierKeys;

            if (auto* menu = juce::Component::getCurrentlyModalComponent())
            {
                for (int i = random.nextInt (8); --i >= 0;)
                    menu->keyPressed (juce::KeyPress (juce::KeyPress::downKey));

                menu->keyPressed (juce::KeyPress (random.nextInt (4) > 0 ? juce::KeyPress::returnKey : juce::KeyPress::escapeKey));
                return;
            }

            const auto button = hasDisplay() && random.nextInt (3) == 0 ? Modifiers::rightButtonModifier : Modifiers::leftButtonModifier;
            const auto from = choosePlace (random), to = isClick ? from : choosePlace (random);
            window.drag (board, from, to, Modifiers (button | (random.nextInt (4) == 0 ? Modifiers::shiftModifier : 0)));
        }

        test::WidgetTestInstance instance;
        MacroManager& macros = instance.getMacroManager();
        std::vector<Shown> panels;
        juce::Component board;
        std::vector<std::unique_ptr<FloatingTile>> tiles;
        test::OffscreenWindow window { board, hasDisplay() };
    };
}

TEST_CASE ("the modules behind open panels come and go at random while notes are played")
{
    ShownInstrument f;
    const auto scale = hasDisplay() ? 1.5f : 1.0f;
    f.board.setSize (800, 480);
    f.board.setTransform (juce::AffineTransform::scale (scale));
    f.window.setSize ((int) (800.0f * scale), (int) (480.0f * scale));
    const test::BusyScript script (f.instance);

    test::playAtRandom (f, {
        { "remove a module", [&] (juce::Random& random) { f.remove (f.findAny (random)); } },
        { "add a module", [&] (juce::Random& random) { f.add (f.panels[f.choose (random)]); } },
        { "connect a panel", [&] (juce::Random& random) { f.connect (f.choose (random)); } },
        { "assign a control", [&] (juce::Random& random) { f.assign (random); } },
        { "look", [&] (juce::Random&) { f.window.takePicture(); } },
        { "click", [&] (juce::Random& random) { f.drag (random, true); } },
        { "drag", [&] (juce::Random& random) { f.drag (random, false); } },
        { "turn the wheel", [&] (juce::Random& random) { f.window.turnWheel (f.board, f.choosePlace (random), random.nextFloat() - 0.5f); } },
        { "undo", [&] (juce::Random&) { f.instance.getControlUndoManager().undo(); } } },
        { .mayClick = true });      // as curves do that are drawn at random
}
