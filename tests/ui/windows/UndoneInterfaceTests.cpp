#include "core/threads/JavascriptThreadPool.h"
#include "tests/support/Messages.h"
#include "tests/support/OffscreenWindow.h"
#include "tests/support/player/RunLength.h"
#include "tests/ui/WidgetTestInstance.h"
#include "tests/ui/windows/BusyScript.h"
#include "tests/ui/windows/OtherProgram.h"
#include "tests/ui/wrappers/ScriptedInterface.h"
#include "ui/tiles/FloatingTile.h"

#include <doctest/doctest.h>
#include <set>

using namespace orva;
using test::OtherProgram;

namespace
{
    constexpr auto code = R"(
        var knob;
        var button;

        for (i = 0; i < 6; i++)
        {
            knob = Content.addKnob ("Knob" + i, i % 3 * 130, i < 3 ? 0 : 50);
            knob.set ("style", ["Knob", "Horizontal", "Vertical", "Range"][i % 4]);
            knob.set ("useUndoManager", true);
        }

        for (i = 0; i < 5; i++)
        {
            button = Content.addButton ("Button" + i, i * 75, 100);
            button.set ("width", 70);
            button.set ("radioGroup", i < 3 ? 1 : 0);
            button.set ("isMomentary", i == 4);
            button.set ("useUndoManager", true);
        }

        const var menu = Content.addComboBox ("Menu", 0, 140);
        menu.set ("items", "One\nTwo\nThree");
        menu.set ("useUndoManager", true);

        const var table = Content.addTable ("Table", 140, 140);
        table.set ("width", 120);
        table.set ("height", 100);
        table.setSnapValues ([0, 0.5, 1]);

        const var pack = Content.addSliderPack ("Pack", 270, 140);
        pack.set ("width", 120);
        pack.set ("sliderAmount", 12);

        const var panel = Content.addPanel ("Panel", 0, 180);
        panel.set ("allowCallbacks", "All Callbacks");
        panel.set ("saveInPreset", true);
        panel.setMouseCallback (function (event)
        {
            if (event.clicked)
                this.setValueWithUndo (this.getValue(), 1 - this.getValue(), "Panel");
        });
        panel.setPaintRoutine (function (g) { g.fillAll (this.getValue() ? 0xffffffff : 0xff444444); });
    )";

    /** Somebody who moves and presses whatever there is, turns to other programs in the middle of it, and takes steps back. */
    class RandomPerson
    {
    public:
        RandomPerson (test::ScriptedInterface& i, test::OffscreenWindow& w) : interface (i), window (w) {}

        void act()
        {
            switch (random.nextInt (12))
            {
                case 0:     window.turnWheel (window, pickPlace(), random.nextFloat() - 0.5f); break;
                case 1:     typeKey(); break;
                case 2:     interface.getControlUndoManager().undo(); break;
                case 3:     interface.getControlUndoManager().redo(); break;
                case 4:     window.takePicture(); break;
                case 5:     other.takeKeyboard(); break;
                case 6:     other.giveKeyboardTo (window); break;
                case 7:
                case 8:
                case 9:     useMouse (pickPlace(), pickPlace()); break;
                default:    const auto place = pickPlace(); useMouse (place, place); break;
            }
        }

    private:
        juce::Point<float> pickPlace()      { return { random.nextFloat() * (float) window.getWidth(), random.nextFloat() * (float) window.getHeight() }; }

        /** A menu that is open takes the mouse: something in it is chosen first. */
        void useMouse (juce::Point<float> from, juce::Point<float> to)
        {
            using Keys = juce::ModifierKeys;

            if (auto* menu = juce::Component::getCurrentlyModalComponent(); menu != nullptr && menu->getName() == "menu")
            {
                for (int i = random.nextInt (4); --i >= 0;)
                    menu->keyPressed (juce::KeyPress (juce::KeyPress::downKey));

                menu->keyPressed (juce::KeyPress (random.nextInt (4) > 0 ? juce::KeyPress::returnKey : juce::KeyPress::escapeKey));
                return;
            }

            constexpr int keys[] { 0, 0, 0, Keys::shiftModifier, Keys::ctrlModifier, Keys::altModifier };
            const auto button = random.nextInt (4) == 0 ? Keys::rightButtonModifier : Keys::leftButtonModifier;
            window.drag (window, from, to, Keys (button | keys[random.nextInt (6)]));
        }

        void typeKey()
        {
            const int keys[] { juce::KeyPress::returnKey, juce::KeyPress::escapeKey, juce::KeyPress::tabKey, '0', '1', '.', '5' };
            const auto key = keys[random.nextInt (juce::numElementsInArray (keys))];
            window.pressKey ({ key, 0, (juce::juce_wchar) (key < 128 ? key : 0) });
        }

        test::ScriptedInterface& interface;
        test::OffscreenWindow& window;
        OtherProgram other;
        juce::Random random { test::randomTestSeed() };
    };
}

TEST_CASE ("windows: whatever is done to an interface at random can be undone")
{
    if (! OtherProgram::hasDisplay())
        return;

    CAPTURE (test::randomTestSeed());

    for (const auto scale : { 1.5f, 2.0f })
    {
        CAPTURE (scale);
        test::ScriptedInterface f (code, {}, test::WidgetTestInstance::createParts());
        auto& content = *f.script.getScriptingContent();
        auto& undo = f.getControlUndoManager();

        FloatingTile tile (&f, nullptr);
        tile.setSize (400, 300);
        tile.addAndMakeVisible (*f.interface);
        tile.setTransform (juce::AffineTransform::scale (scale));
        juce::Component board;
        board.addAndMakeVisible (tile);
        board.setSize ((int) (400.0f * scale), (int) (300.0f * scale));
        test::OffscreenWindow window (board, true);
        RandomPerson person (f, window);
        const test::BusyScript busy (f);
        std::set<int> movedControls;

        const auto isIdle = [&] { return f.getJavascriptThreadPool().getNumUrgentTasks() == 0; };
        const auto end = juce::Time::getMillisecondCounter() + (juce::uint32) (test::randomTestSeconds() * 1000.0);

        constexpr int fewestControls = 6, mostRounds = 20;      // on a busy machine, and with a seed that hits few

        for (int round = 0; (movedControls.size() < fewestControls && round < mostRounds) || juce::Time::getMillisecondCounter() < end; ++round)
        {
            const auto before = content.exportAsValueTree();

            for (int i = 0; i < 200; ++i)
            {
                person.act();
                test::pumpMessages (1);
            }

            juce::PopupMenu::dismissAllActiveMenus();

            while (auto* modal = juce::Component::getCurrentlyModalComponent())
            {
                modal->exitModalState (0);
                test::pumpMessages (10);
            }

            CHECK (test::waitUntil (isIdle));

            for (int i = 0; i < before.getNumChildren(); ++i)
                if (! content.getComponent (i)->exportAsValueTree().isEquivalentTo (before.getChild (i)))
                    movedControls.insert (i);

            while (undo.undo())
                test::pumpMessages (1);

            CHECK (test::waitUntil (isIdle));
            test::pumpMessages (20);
            const auto after = content.exportAsValueTree();

            for (int i = 0; i < before.getNumChildren(); ++i)
                CHECK_MESSAGE (after.getChild (i).isEquivalentTo (before.getChild (i)), "round " << round << "\n" << before.getChild (i).toXmlString().toStdString()
                                                                                                 << after.getChild (i).toXmlString().toStdString());

            undo.clearUndoHistory();
        }

        CHECK (movedControls.size() >= fewestControls);
    }
}
