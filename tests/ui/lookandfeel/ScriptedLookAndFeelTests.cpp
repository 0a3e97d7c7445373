#include <doctest/doctest.h>

#include "core/threads/LockHelpers.h"
#include "tests/support/Mouse.h"
#include "tests/support/Pictures.h"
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

    std::atomic<bool> isLocked { false }, isDone { false };
    std::thread compiler ([&]
    {
        const LockHelpers::SafeLock lock (&f, LockHelpers::Type::ScriptLock);
        isLocked = true;

        while (! isDone)
            juce::Thread::sleep (1);
    });

    while (! isLocked)
        juce::Thread::sleep (1);

    f.slider.setValue (0.0);
    CHECK (f.getPixel (98, 39) == juce::Colours::red);
    isDone = true;
    compiler.join();
    CHECK (f.getPixel (98, 39) == juce::Colours::blue);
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
    editor.setScriptedLookAndFeel (std::make_unique<ScriptedWidgetLookAndFeel> (&f));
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
