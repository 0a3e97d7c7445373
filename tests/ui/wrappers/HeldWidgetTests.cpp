#include "tests/support/Messages.h"
#include "tests/support/OffscreenWindow.h"
#include "tests/support/Pictures.h"
#include "tests/ui/WidgetTestInstance.h"
#include "tests/ui/wrappers/ScriptedInterface.h"
#include "ui/widgets/BorderPanel.h"
#include "ui/widgets/OvSlider.h"

#include <doctest/doctest.h>

using namespace orva;
using test::ScriptedInterface;

TEST_CASE ("what is held is released when it closes")
{
    constexpr auto code = R"(
        var numHeld = 0;
        var numClicks = 0;
        var isOver = 0;

        inline function countMouse (event)
        {
            if (event.clicked)
                numHeld += 1;
            else if (event.mouseUp)
                numHeld -= 1;

            isOver = event.hover ? 1 : 0;
        }

        inline function countClicks (control, value) { numClicks += 1; }

        const var panel = Content.addPanel ("Panel", 0, 0);
        panel.set ("allowCallbacks", "All Callbacks");
        panel.setMouseCallback (countMouse);

        const var child = panel.addChildPanel();
        child.set ("x", 50);
        child.set ("width", 50);
        child.set ("height", 50);
        child.set ("allowCallbacks", "Clicks Only");
        child.setMouseCallback (countMouse);

        const var image = Content.addImage ("Image", 100, 0);
        image.set ("allowCallbacks", "Clicks Only");

        const var momentary = Content.addButton ("Momentary", 0, 100);
        momentary.set ("isMomentary", true);

        const var button = Content.addButton ("Button", 0, 150);
        button.setControlCallback (countClicks);
    )";

    using Window = std::unique_ptr<test::OffscreenWindow>;

    const std::pair<const char*, void (*) (ScriptedInterface&, Window&)> waysToClose[]
    {
        { "the interface",              [] (auto& f, auto&) { f.interface.reset(); } },
        { "first the window",           [] (auto& f, auto& window) { window.reset(); f.interface.reset(); } },
        { "all controls are rebuilt",   [] (auto& f, auto&) { f.interface->contentRebuildStateChanged (true); } }
    };

    for (const auto& [way, close] : waysToClose)
    {
        CAPTURE (std::string (way));

        for (const auto place : { juce::Point (10.0f, 10.0f), juce::Point (60.0f, 10.0f), juce::Point (10.0f, 110.0f), juce::Point (10.0f, 160.0f) })
        {
            CAPTURE (place.toString().toStdString());
            ScriptedInterface f (code, {}, test::WidgetTestInstance::createParts());
            auto window = std::make_unique<test::OffscreenWindow> (*f.interface);
            const auto isHeld = [&] { return (int) f.ScriptInstance::get ("numHeld") + (int) f.script.getScriptingContent()->getComponentWithName ("Momentary")->getValue(); };

            const auto getNumClicks = [&] { return (int) f.ScriptInstance::get ("numClicks"); };
            const auto numBefore = getNumClicks();      // at the start all callbacks run

            // JUCE still believes that a button is held whose window went first.
            juce::Component other;
            test::OffscreenWindow otherWindow (other);
            otherWindow.moveMouse (other, { -100.0f, -100.0f });

            window->moveMouse (*window, place);
            window->moveMouse (*window, place, juce::ModifierKeys::leftButtonModifier);
            CHECK (test::waitUntil ([&] { return isHeld() == (place.y < 150.0f ? 1 : 0); }));

            close (f, window);
            CHECK (test::waitUntil ([&] { return isHeld() == 0; }));
            test::pumpMessages (30);
            CHECK (isHeld() == 0);
            CHECK ((int) f.ScriptInstance::get ("isOver") == 0);
            CHECK (getNumClicks() == numBefore);        // nobody has let go of the button
        }
    }
}

TEST_CASE ("a panel that was dragged lies again behind the later ones")
{
    ScriptedInterface f (R"(
        const var parent = Content.addPanel ("Parent", 0, 100);
        parent.set ("width", 400);
        parent.set ("height", 100);

        inline function paint (panel, colour, x)
        {
            panel.set ("x", x);
            panel.set ("width", 50);
            panel.set ("height", 50);
            panel.set ("allowDragging", true);
            panel.set ("allowCallbacks", "Clicks Only");
            panel.set ("itemColour", colour);
            panel.set ("itemColour2", colour);
        }

        paint (Content.addPanel ("First", 0, 0), 0xFFFF0000, 0);
        paint (Content.addPanel ("Second", 100, 0), 0xFF00FF00, 100);
        paint (parent.addChildPanel(), 0xFFFF0000, 0);
        paint (parent.addChildPanel(), 0xFF00FF00, 100);
    )");

    test::OffscreenWindow window (*f.interface);

    for (const auto y : { 25, 125 })
    {
        const juce::Point start (25.0f, (float) y), end (105.0f, (float) y);
        const auto getColour = [&] { return window.takePicture().getPixelAt (115, y); };
        window.moveMouse (window, start);
        window.moveMouse (window, start, juce::ModifierKeys::leftButtonModifier);
        window.moveMouse (window, end, juce::ModifierKeys::leftButtonModifier);
        CHECK (getColour() == juce::Colours::red);
        window.moveMouse (window, end);
        CHECK (getColour() == juce::Colours::lime);
        CHECK (window.takePicture().getPixelAt (90, y) == juce::Colours::red);      // where it was dragged to
    }
}
