#include <doctest/doctest.h>

#include "core/threads/LockHelpers.h"
#include "tests/support/Messages.h"
#include "tests/support/Mouse.h"
#include "tests/support/OffscreenWindow.h"
#include "tests/support/Pictures.h"
#include "tests/ui/WidgetTestInstance.h"
#include "tests/ui/wrappers/ScriptedInterface.h"
#include "ui/lookandfeel/ScriptedWidgetLookAndFeel.h"

using namespace orva;

namespace
{
    struct ScriptedLook : public test::ScriptedInterface
    {
        explicit ScriptedLook (const juce::String& functions)
            : ScriptedInterface ("const var laf = Engine.createGlobalScriptLookAndFeel();\n" + functions), look (this)
        {
            slider.setLookAndFeel (&look);
            slider.setSliderStyle (juce::Slider::RotaryHorizontalVerticalDrag);
            slider.setName ("Drive");
            slider.setRange (0.0, 10.0);
            slider.setValue (5.0);
            slider.setSize (100, 40);
        }

        ~ScriptedLook() override    { slider.setLookAndFeel (nullptr); }

        juce::Colour getPixel (int x, int y)    { return test::takePicture (slider).getPixelAt (x, y); }

        ScriptedWidgetLookAndFeel look;
        juce::Slider slider;
    };

    /** Another thread runs a long script. */
    struct BusyScript
    {
        explicit BusyScript (MainController& instance) : thread ([this, &instance]
        {
            const LockHelpers::SafeLock lock (&instance, LockHelpers::Type::ScriptLock);
            isLocked = true;

            while (! isDone)
                juce::Thread::sleep (1);
        })
        {
            while (! isLocked)
                juce::Thread::sleep (1);
        }

        ~BusyScript()
        {
            isDone = true;
            thread.join();
        }

        std::atomic<bool> isLocked { false }, isDone { false };
        std::thread thread;
    };

    /** Sixty knobs that the script draws as bars, in a window. */
    struct ScriptedKnobs : public test::ScriptedInterface
    {
        explicit ScriptedKnobs (const juce::String& more = {}) : ScriptedInterface (R"(
            const var laf = Engine.createGlobalScriptLookAndFeel();
            laf.registerFunction ("drawRotarySlider", function (g, obj)
            {
                g.fillAll (0xFF0000FF);
                g.setColour (0xFFFF0000);
                g.fillRect ([0, 0, obj.area[2] * obj.valueNormalized, obj.area[3]]);
            });

            for (i = 0; i < 60; i++)
            {
                Content.addKnob ("Knob" + i, (i % 10) * 40, Math.floor (i / 10) * 50).set ("width", 40);
                Content.getComponent ("Knob" + i).set ("height", 48);
            }
        )" + more, {}, test::WidgetTestInstance::createParts()) {}

        void set (float value)
        {
            for (int i = 0; i < 60; ++i)
                script.setControlValue (i, value);
        }

        int countRedKnobs()
        {
            const auto picture = window.takePicture();
            int number = 0;

            for (int i = 0; i < 60; ++i)
                number += picture.getPixelAt (i % 10 * 40 + 36, i / 10 * 50 + 24) == juce::Colours::red ? 1 : 0;

            return number;
        }

        test::OffscreenWindow window { *interface };
    };
}

TEST_CASE ("a busy script holds up no window, which follows as soon as it is free")
{
    ScriptedKnobs f;
    CHECK (f.countRedKnobs() == 0);

    {
        const BusyScript busy (f);
        const auto start = juce::Time::getMillisecondCounterHiRes();
        f.set (1.0f);

        for (int picture = 0; picture < 5; ++picture)
            CHECK (f.countRedKnobs() == 0);

        CHECK (juce::Time::getMillisecondCounterHiRes() - start < 1800.0);      // sixty waits for each picture would take 3000
        test::pumpMessages (50);
        f.window.takeRepaintedArea();
        test::pumpMessages (50);
        CHECK (f.window.takeRepaintedArea().isEmpty());
    }

    CHECK (test::waitUntil ([&] { return ! f.window.takeRepaintedArea().isEmpty(); }));
    CHECK (f.countRedKnobs() == 60);
}

TEST_CASE ("widgets are drawn between the ticks of a timer that never rests")
{
    ScriptedKnobs f (R"(
        const var slow = Content.addPanel ("Slow", 0, 300);
        slow.setTimerCallback (function() { for (i = 0; i < 300000; i++) {} });
        slow.startTimer (1);
    )");

    const test::BackgroundAudio audio (f);
    test::pumpMessages (100);
    f.set (1.0f);
    CHECK (test::waitUntil ([&] { return f.countRedKnobs() == 60; }));
}

TEST_CASE ("rows and points keep their drawings while the script is busy")
{
    ScriptedLook f (R"(
        laf.registerFunction ("drawPopupMenuItem", function (g, obj) { g.fillAll (obj.text == "A" ? 0xFFFF0000 : 0xFF00FF00); });
        laf.registerFunction ("drawTablePoint", function (g, obj) { g.fillAll (obj.tablePoint[0] == 0 ? 0xFFFF0000 : 0xFF00FF00); });
    )");

    SampleLookupTable table;
    TableEditor editor (nullptr, &table);

    const auto draw = [&] (auto&& function)
    {
        juce::Image picture (juce::Image::ARGB, 8, 8, true);
        juce::Graphics g (picture);
        function (g);
        return picture.getPixelAt (4, 4);
    };

    const auto drawItem = [&] (const char* text) { return draw ([&] (auto& g) { f.look.drawPopupMenuItem (g, { 9, 9 }, false, true, false, false, false, text, "", nullptr, nullptr); }); };
    const auto drawPoint = [&] (float x) { return draw ([&] (auto& g) { f.look.drawTablePoint (g, editor, { x, 0.0f, 9.0f, 9.0f }, false, false, false); }); };

    const auto check = [&]
    {
        CHECK (drawItem ("A") == juce::Colours::red);
        CHECK (drawItem ("B") == juce::Colours::lime);
        CHECK (drawPoint (0.0f) == juce::Colours::red);
        CHECK (drawPoint (3.0f) == juce::Colours::lime);
    };

    check();
    const BusyScript busy (f);
    check();
}

TEST_CASE ("a script draws knobs by their value, and the last drawing stays while it is busy")
{
    ScriptedLook f (R"(
        laf.registerFunction ("drawRotarySlider", function (g, obj)
        {
            g.fillAll (0xFF0000FF);
            g.setColour (0xFFFF0000);
            g.fillRect ([0, 0, obj.area[2] * obj.valueNormalized, obj.text == "Drive" ? obj.area[3] : 0]);
        });
    )");

    CHECK (f.getPixel (48, 39) == juce::Colours::red);
    CHECK (f.getPixel (52, 39) == juce::Colours::blue);

    f.slider.setValue (10.0);
    CHECK (f.getPixel (98, 39) == juce::Colours::red);

    {
        const BusyScript busy (f);
        f.slider.setValue (0.0);
        CHECK (f.getPixel (98, 39) == juce::Colours::red);
    }

    CHECK (f.getPixel (98, 39) == juce::Colours::blue);
}

TEST_CASE ("an open window shows at once what a script changes of its look, as a new one does")
{
    test::ScriptedInterface f (R"(
        var laf;
        const var menu = Content.addComboBox ("Menu", 0, 0);
        menu.set ("items", "One\nTwo");
        menu.setValue (1);
        Content.addComboBox ("Empty", 0, 50).set ("text", "Choose");
        Content.addKnob ("Knob", 200, 0);
        const var settings = Content.addFloatingTile ("Settings", 0, 100);
        settings.setPosition (0, 100, 400, 200);
        settings.setContentData ({ "Type": "CustomSettings" });
    )", {}, test::WidgetTestInstance::createParts());

    test::OffscreenWindow window (*f.interface);

    for (const auto* change : { "laf = Engine.createGlobalScriptLookAndFeel(); laf.setGlobalFont ('Source Code Pro', 20);",
                                "laf.registerFunction ('drawRotarySlider', function (g, obj) { g.fillAll (0xFFFF0000); });",
                                "laf.registerFunction ('drawComboBox', function (g, obj) { g.fillAll (0xFF0000FF); g.drawText (obj.text, obj.area); });",
                                "laf.registerFunction ('drawScrollbar', function (g, obj) { g.fillAll (0xFF00FF00); });" })
    {
        CAPTURE (std::string (change));
        test::pumpMessages (50);
        const auto before = window.takePicture();
        window.takeRepaintedArea();
        REQUIRE (f.script.getScriptEngine()->execute (change, false, "test").wasOk());
        CHECK (test::waitUntil ([&] { return window.takeRepaintedArea().containsRectangle (window.getLocalBounds()); }));

        ScriptContentComponent fresh (&f.script);
        fresh.setSize (400, 300);
        CHECK (test::describeDifference (window.takePicture(), before).isNotEmpty());
        CHECK (test::waitUntil ([&] { return test::describeDifference (test::takePicture (*f.interface), test::takePicture (fresh)).isEmpty(); }));
    }
}

TEST_CASE ("a script draws a curve and its points, and the editor the rest")
{
    ScriptedLook f (R"(
        laf.registerFunction ("drawTablePath", function (g, obj)
        {
            g.setColour (obj.itemColour);
            g.fillPath (obj.path, obj.area);
        });

        laf.registerFunction ("drawTablePoint", function (g, obj)
        {
            g.fillAll (obj.isEdge ? 0xFF0000FF : 0xFF00FF00);
        });
    )");

    SampleLookupTable table;
    using Point = Table::GraphPoint;
    table.setGraphPoints ({ Point { 0.0f, 0.0f }, Point { 0.5f, 0.5f }, Point { 1.0f, 1.0f } });

    TableEditor editor (nullptr, &table);
    editor.setColour (TableEditor::fillColour, juce::Colours::red);
    editor.setScriptedLookAndFeel (&f.look);
    editor.setSize (100, 100);
    editor.indexChanged (0.7f);

    const auto picture = test::takePicture (editor);
    CHECK (picture.getPixelAt (2, 98) == juce::Colours::blue);
    CHECK (picture.getPixelAt (50, 50) == juce::Colours::lime);
    CHECK (picture.getPixelAt (90, 80) == juce::Colours::red);
    CHECK (picture.getPixelAt (69, 10).getAlpha() > 0);         // the ruler
}

TEST_CASE ("a load takes the script's look away while a curve is drawn with it")
{
    ScriptedLook f ("laf.registerFunction ('drawTablePath', function (g, obj) { g.fillAll (0xFFFF0000); });");
    SampleLookupTable table;
    TableEditor editor (nullptr, &table);
    juce::Image picture (juce::Image::ARGB, 8, 8, true);
    juce::Graphics g (picture);
    juce::Path path;

    const auto script = f.getCurrentScriptLookAndFeel();
    std::atomic<bool> isDone { false };
    std::thread loader ([&]
    {
        for (int i = 0; i < 5000; ++i)
        {
            f.setCurrentScriptLookAndFeel (nullptr);
            f.setCurrentScriptLookAndFeel (script);
        }

        isDone = true;
    });

    while (! isDone)
        f.look.drawTablePath (g, editor, path, { 8.0f, 8.0f }, 1.0f);

    loader.join();
    f.look.drawTablePath (g, editor, path, { 8.0f, 8.0f }, 1.0f);
    CHECK (picture.getPixelAt (4, 4) == juce::Colours::red);
}

/** But for "drawAlertWindow": such windows need a display. */
TEST_CASE ("each drawing function gets what it needs to know")
{
    ScriptedLook f ("");
    juce::ScrollBar bar (true);
    juce::TextButton dialogButton ("OK");
    juce::ToggleButton toggle ("Solo");
    juce::ComboBox box;
    SampleLookupTable table;
    TableEditor editor (nullptr, &table);
    juce::Colour colour;

    toggle.setToggleState (true, juce::dontSendNotification);
    box.addItem ("Sine", 1);
    box.setTextWhenNothingSelected ("Choose");

    struct Case
    {
        const char* function;
        const char* expected;
        std::function<void (ScriptedWidgetLookAndFeel&, juce::Graphics&)> draw;
    };

    const Case cases[]
    {
        { "drawScrollbar", "obj.vertical && obj.handle[1] == 30 && obj.handle[3] == 20",
          [&] (auto& look, auto& g) { look.drawScrollbar (g, bar, 0, 0, 10, 100, true, 30, 20, false, false); } },
        { "drawDialogButton", "obj.text == 'OK' && obj.over && !obj.down",
          [&] (auto& look, auto& g) { look.drawButtonBackground (g, dialogButton, {}, true, false); look.drawButtonText (g, dialogButton, true, false); } },
        { "drawToggleButton", "obj.text == 'Solo' && obj.value", [&] (auto& look, auto& g) { look.drawToggleButton (g, toggle, false, false); } },
        { "drawComboBox", "obj.text == 'Choose' && obj.enabled && !obj.active", [&] (auto& look, auto& g) { look.drawComboBox (g, 9, 9, false, 0, 0, 0, 0, box); } },
        { "drawPopupMenuBackground", "obj.width == 7 && obj.height == 8", [&] (auto& look, auto& g) { look.drawPopupMenuBackground (g, 7, 8); } },
        { "drawPopupMenuItem", "obj.text == 'Cut' && obj.isTicked && !obj.isSeparator && obj.area[2] == 9",
          [&] (auto& look, auto& g) { look.drawPopupMenuItem (g, { 9, 9 }, false, true, false, true, false, "Cut", "", nullptr, nullptr); } },
        { "drawLinearSlider", "obj.text == 'Drive' && obj.value == 5 && obj.valueRangeStyleMax == 10",
          [&] (auto& look, auto& g) { look.drawLinearSlider (g, 0, 0, 9, 9, 0, 0, 0, juce::Slider::LinearBar, f.slider); } },
        { "drawRotarySlider", "obj.text == 'Drive' && obj.valueNormalized == 0.5", [&] (auto& look, auto& g) { look.drawRotarySlider (g, 0, 0, 9, 9, 0, 0, 0, f.slider); } },
        { "drawNumberTag", "obj.macroIndex == 2", [&] (auto& look, auto& g) { look.drawNumberTag (g, colour, { 9, 9 }, 0, 9, 3); } },
        { "drawTableRuler", "obj.position == 0.25 && obj.lineThickness == 2", [&] (auto& look, auto& g) { look.drawTableRuler (g, editor, {}, 2.0f, 0.25); } }
    };

    juce::String script ("const var laf = Engine.createGlobalScriptLookAndFeel();\n");

    for (const auto& [function, expected, draw] : cases)
        script << "laf.registerFunction ('" << function << "', function (g, obj) { g.fillAll (" << expected << " ? 0xFF00FF00 : 0xFFFF0000); });\n";

    REQUIRE (f.compile (script).toStdString() == "");

    for (const auto& [function, expected, draw] : cases)
    {
        CAPTURE (function);
        juce::Image picture (juce::Image::ARGB, 4, 4, true);

        {
            juce::Graphics g (picture);
            draw (f.look, g);
        }

        CHECK (picture.getPixelAt (2, 2) == juce::Colours::lime);
    }
}

TEST_CASE ("what a script has no function for looks as usual")
{
    ScriptedLook f (R"(laf.registerFunction ("drawRotarySlider", 12);)");
    const auto picture = test::takePicture (f.slider);

    GlobalOrvaLookAndFeel usual;
    f.slider.setLookAndFeel (&usual);
    test::checkSamePicture (picture, test::takePicture (f.slider));
    f.slider.setLookAndFeel (nullptr);
}

TEST_CASE ("a function with an error draws what it did before")
{
    ScriptedLook f (R"(
        laf.registerFunction ("drawRotarySlider", function (g, obj)
        {
            g.fillAll (0xFF0000FF);
            obj.missing.missing();
            g.fillAll (0xFFFF0000);
        });
    )");

    CHECK (f.getPixel (10, 10) == juce::Colours::blue);
}

TEST_CASE ("all scripts share one look")
{
    ScriptedLook f ("var isSame = Engine.createGlobalScriptLookAndFeel() == laf;");
    CHECK ((bool) f.ScriptInstance::get ("isSame"));
    CHECK (ScriptingObjects::ScriptedLookAndFeel::getCurrent (f) != nullptr);
}
