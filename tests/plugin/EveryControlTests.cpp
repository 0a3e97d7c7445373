/*
 * Compares two instances built from the same script: one goes through a change, a detour or a
 * reload, and then both have to look and react alike. Each describes itself as lines of text, and
 * the first line that differs is the failure. A row holds a control's property with its usual and
 * another value; prepare() hands rows to the script, whose Change button applies them when turned
 * to 1 and takes them back at 0. The same two instances serve for row after row until a difference
 * is found, so a test body has to leave them alike.
 */
#include "core/macros/MacroManager.h"
#include "core/threads/LockHelpers.h"
#include "scripting/content/Content.h"
#include "scripting/engine/OrvaJavascriptEngine.h"
#include "tests/plugin/TestInstrument.h"
#include "tests/support/Pictures.h"
#include "tests/support/player/RunLength.h"
#include "ui/widgets/ParameterMenu.h"
#include "ui/wrappers/ScriptContentComponent.h"

#include <thread>

namespace orva::test
{

using namespace ScriptingApi;

namespace
{
    /** Controls of all kinds, those that turn something by themselves, and others to which they may be linked. The callback of the last one changes
        properties of the others, and changes them back. */
    const char* const script = R"(
        Synth.addModulator (1, "MidiController", "Curve");
        Synth.addModulator (1, "LFO", "Steps");
        Synth.addModulator (1, "AudioFileEnvelope", "Sound");

        const var others = [Content.addKnob ("OtherKnob", 0, 200), Content.addButton ("OtherButton", 130, 200), Content.addComboBox ("OtherMenu", 260, 200), Content.addPanel ("Page", 390, 200)];
        const var knob = Content.addKnob ("Knob", 0, 0);
        const var button = Content.addButton ("Button", 130, 0);
        const var menu = Content.addComboBox ("Menu", 260, 0);
        const var panel = Content.addPanel ("Panel", 390, 0);
        const var wired = Content.addKnob ("Wired", 0, 60);
        const var driver = Content.addKnob ("Driver", 130, 60);
        const var linked = Content.addKnob ("Linked", 260, 60);

        for (c in [others[0], others[1], others[2], others[3], knob, button, menu, panel, wired, driver, linked])
        {
            c.set ("isPluginParameter", true);
            c.set ("saveInPreset", true);
        }

        for (c in [others[0], knob, wired, driver, linked])
            c.set ("mode", "Linear");

        others[0].setRange (0, 50, 1);
        others[2].set ("items", "A\nB\nC\nD");
        menu.set ("items", "One\nTwo\nThree\nFour");
        wired.set ("processorId", "First");
        wired.set ("parameterId", "Balance");
        driver.set ("macroControl", "Macro 8");
        linked.set ("linkedTo", "OtherKnob");

        Content.addTable ("Table", 0, 120);
        Content.addSliderPack ("Pack", 100, 120);
        Content.addAudioWaveform ("Waveform", 200, 120);
        Content.addLabel ("Label", 300, 120);
        Content.addImage ("Image", 390, 120);
        Content.addViewport ("Viewport", 390, 60);
        const var tile = Content.addFloatingTile ("Tile", 500, 120);
        tile.setContentData ({ "Type": "Keyboard" });

        for (colour in ["bgColour", "textColour", "itemColour", "itemColour2", "itemColour3"])      // else the panel has its own
            tile.set (colour, 0xFF334455);

        var changes = [], i;        // of the names of a control and a property, its usual value and another one
        const var change = Content.addButton ("Change", 500, 0);

        inline function onChange (control, isChanged)
        {
            if (isChanged)
                for (c in changes)
                    Content.getComponent (c[0]).set (c[1], c[3]);
            else
                for (i = changes.length - 1; i >= 0; i--)
                    Content.getComponent (changes[i][0]).set (changes[i][1], changes[i][2]);
        }

        change.setControlCallback (onChange);
    )";

    /** A property, and another value for it. */
    struct Row
    {
        // The usual value is what the control had when the rows were collected, and what the
        // script sets again when it undoes the change.
        juce::String control, property;
        juce::var usual, other;
    };

    using Rows = std::vector<Row>;

    // Looks at the property alone, whichever control has it.
    bool contains (const Rows& rows, juce::StringRef property)     { return std::any_of (rows.begin(), rows.end(), [&] (auto& row) { return row.property == property; }); }

    /** An instance, and its window from time to time. */
    struct Track
    {
        Track()
        {
            // Control i gets macro i and controller 20 + i, counted from 0, so "Menu" has the
            // third macro and controller 22. turnEverything() relies on the same numbers.
            for (int i = 0; i < numTurned; ++i)
                choose (i, { ParameterMenu::FirstMacro + i, ParameterMenu::FirstController + 20 + i });
        }

        /** Each has a macro, a controller and a parameter of the host. */
        static constexpr const char* turned[] { "Knob", "Button", "Menu", "Panel", "Wired", "Driver", "OtherKnob" };
        static constexpr int numTurned = static_cast<int> (std::size (turned));

        void showWindow (bool isOpen)
        {
            // A window that is open already is kept, with whatever state it has gathered, rather
            // than made anew.
            if (isOpen == (window != nullptr))
                return;

            window = isOpen ? std::make_unique<ScriptContentComponent> (&module) : nullptr;

            if (isOpen)
                window->setSize (600, 400);
        }

        /** In the menu of a control that is turned. */
        void choose (int control, std::initializer_list<int> items)
        {
            // The menu acts on a widget, which exists only while there is a window. The window is
            // closed at the end, even if it was open before.
            showWindow (true);

            // The items are performed in the order given. A widget of another kind makes the cast
            // to a reference throw, so a name in turned must belong to a control that can have a
            // macro.
            for (const auto item : items)
                ParameterMenu::perform (dynamic_cast<MacroControlledWidget&> (*window->findWidget (turned[control])), item);

            showWindow (false);
        }

        void run (const juce::String& code)
        {
            // Held while the code runs, since it writes to variables that the script's callbacks
            // read.
            const LockHelpers::SafeLock lock (plugin.get(), LockHelpers::Type::ScriptLock);
            CHECK (module.getScriptEngine()->execute (code, false, "test").getErrorMessage() == "");
        }

        /** What the last control changes from now on. */
        void prepare (const Rows& rows)
        {
            juce::Array<juce::var> changes;

            // The order is the one in which the script reads them, from c[0] to c[3], for example
            // ["Wired", "processorId", "First", "Second"]. It applies the list forwards and undoes
            // it backwards, so that a property which depends on an earlier one is restored before
            // it.
            for (const auto& row : rows)
                changes.add (juce::Array<juce::var> { row.control, row.property, row.usual, row.other });

            run ("changes = " + juce::JSON::toString (changes, true) + ";");
        }

        /** Its callback has run when this returns, as for all but the message thread. */
        void turn (const juce::String& control, double value)
        {
            // Joined in the same statement, so the references that the thread holds stay valid,
            // and the next line may already read what the callback did.
            std::thread ([&] { module.setAttribute (controls().indexOf (control), static_cast<float> (value), juce::sendNotification); }).join();
        }

        void turnAtRandom (juce::Random& random)
        {
            // Turns what a preset would keep. "Change" is left out because it would apply or undo
            // the rows in the middle of a test.
            for (auto* control : controls())
                if (const auto name = control->getName().toString(); name != "Change" && control->getProperties().get (PropertyIndex::saveInPreset) && (control->isAutomatable() || control->getConnectedParameterIndex() != -1))
                {
                    // The travel is asked for at each call, since a row may have changed the
                    // range. A draw of 0 gives its start and 0.5 its middle, before the value
                    // snaps to a legal one.
                    const auto travel = control->getTravel();
                    turn (name, travel.snapToLegalValue (travel.start + (travel.end - travel.start) * random.nextDouble()));
                }
        }

        Content::ComponentList controls() const     { return module.getScriptingContent()->getComponents(); }
        ModulatorSynthChain& root() const           { return *plugin->getMainSynthChain(); }

        /** All that its script, its user, presets and the host see. */
        juce::StringArray describe() const
        {
            // The order of the lines is fixed, because findDifference() compares them by position:
            // controls, parameters of the host, modules, macros and at last the preset.
            juce::StringArray lines;
            const auto add = [&] (const juce::String& name, const juce::var& value) { lines.add (name + " = " + value.toString()); };

            for (auto* control : controls())
            {
                for (int i = 0; i < control->getProperties().size(); ++i)
                    add (control->getName() + "." + control->getProperties().getId (i), control->getPropertyByIndex (i));

                // The text that is shown may change while the properties stay equal, so it has a
                // line of its own.
                add (control->getName().toString(), control->getValueAsText());
            }

            // The text for 0.5 is added to that of the present value, so a changed range or unit
            // shows even where the value happens to read the same.
            for (auto* parameter : plugin->getParameters())
                add ("host: " + parameter->getName (99), parameter->getText (parameter->getValue(), 99) + " " + parameter->getLabel() + ", " + parameter->getText (0.5f, 99));

            // "First" is the module to which the script wires a knob, and "Second" the one to
            // which findOther() moves it. Both must exist in the test instrument, as the result is
            // used without a check for null.
            for (const auto* id : { "First", "Second" })
                for (int i = 0; i < 4; ++i)
                    add (id + juce::String (i), Processor::findProcessorWithId (&root(), id)->getAttribute (i));

            for (int i = 0; i < MacroControlBroadcaster::numMacros; ++i)
                add ("Macro " + juce::String (i + 1), root().getMacroControlData (i)->getCurrentValue());

            // Split into lines, so that a difference names one element of the preset and not the
            // whole of it.
            lines.addLines (plugin->getUserPresetHandler().createUserPresetTree().toXmlString());
            return lines;
        }

        /** What macros, controllers and the host do. */
        juce::StringArray turnEverything()
        {
            // Moves the instance and leaves it moved, so whoever compares two of them has to call
            // this on both.
            juce::StringArray lines;

            // Macros, controllers and host get different positions, so that each step has
            // something to move: first 30, 127 - 30 = 97 and 30 / 127, about 0.24; then 100, 27
            // and about 0.79.
            for (const auto value : { 30, 100 })
            {
                for (int i = 0; i < numTurned; ++i)
                    root().setMacroControl (i, static_cast<float> (value), juce::sendNotification);

                lines.addArray (describe());
                juce::MidiBuffer midi;

                for (int i = 0; i < numTurned; ++i)
                    midi.addEvent (juce::MidiMessage::controllerEvent (1, 20 + i, 127 - value), 0);

                // Given straight to the handler, so no audio has to be rendered for the
                // controllers to act.
                plugin->getMacroManager().getMidiControlAutomationHandler().processControllerMessages (midi);
                lines.addArray (describe());

                for (auto* parameter : plugin->getParameters())
                    parameter->setValue (static_cast<float> (value) / 127.0f);

                lines.addArray (describe());
            }

            return lines;
        }

        // The order matters: the module is found in the plugin, and the window is built on the
        // module. Destruction runs the other way, so the window goes first.
        std::unique_ptr<FrontendProcessor> plugin = createTestInstrument (script);
        JavascriptMidiProcessor& module = *JavascriptMidiProcessor::findFrontModules (*plugin).front();
        std::unique_ptr<ScriptContentComponent> window;
    };

    /** Void for what doesn't change while an instrument plays. */
    juce::var findOther (const ScriptComponent& control, int index)
    {
        // Tries the table of texts first, then the choices that the control offers, and at last a
        // value derived from the present one.
        const auto id = control.getProperties().getId (index).toString(), type = control.getObjectName().toString();
        const auto present = control.getPropertyByIndex (index);

        // The first two decide what the host and presets contain, which stays as it is; an
        // inactive property gets no row either.
        if (index == PropertyIndex::isPluginParameter || index == PropertyIndex::saveInPreset || ! control.getProperties().isActive (index))
            return {};

        // Macro 7 turns none of those that are changed: a knob that turns itself over a macro ends elsewhere when its range is curved.
        static const std::map<juce::String, juce::String> texts
        {
            { "parentComponent", "Page" }, { "macroControl", "Macro 7" }, { "parameterId", "Gain" }, { "items", "One\nTwo" }, { "pluginParameterName", "Other" },
            { "ScriptSlider.linkedTo", "OtherKnob" }, { "ScriptButton.linkedTo", "OtherButton" }, { "ScriptComboBox.linkedTo", "OtherMenu" },
            { "processorId", "Second" }, { "ScriptTable.processorId", "Curve" }, { "ScriptSliderPack.processorId", "Steps" }, { "ScriptAudioWaveform.processorId", "Sound" }
        };

        // The name with the type comes first, so a table moves to "Curve" although "processorId"
        // alone would give "Second". Where the text is already the present one, as with the linked
        // knob and "OtherKnob", the other value is an empty text, which is not void and still
        // makes a row.
        for (const auto& name : { type + "." + id, id })
            if (const auto text = texts.find (name); text != texts.end())
                return text->second != present.toString() ? text->second : juce::String();

        for (const auto& choice : control.getPropertyChoices (index))
            if (choice != present.toString() && ! choice.startsWith ("Load "))
                return choice;

        // Reached only without an entry or a choice. A whole number goes up by one, 3 to 4; a
        // double from 0 to 1 stays in that range, as 0 becomes 0.25 and 1 becomes 0.75.
        if (present.isBool())                           return ! present;
        if (present.isInt() || present.isInt64())       return static_cast<juce::int64> (present) + 1;
        if (present.isDouble())                         return static_cast<double> (present) * 0.5 + 0.25;

        // Texts without an entry or a choice end here, and findRows() makes no row of them.
        return {};
    }

    Rows findRows (const Track& track)
    {
        // Needs a track that nobody has changed, since the present values are taken as the usual
        // ones. The controls left out are those that others are linked to or placed in, and the
        // button that makes the changes.
        Rows rows;

        for (auto* control : track.controls())
            for (int i = 0; i < control->getProperties().size(); ++i)
                if (const auto name = control->getName().toString(); ! name.startsWith ("Other") && name != "Page" && name != "Change")
                    if (const auto other = findOther (*control, i); ! other.isVoid())
                        rows.push_back ({ name, control->getProperties().getId (i).toString(), control->getPropertyByIndex (i), other });

        // Without this, a script or a lookup that yields hardly any rows would let the tests pass
        // with nothing tried.
        CHECK (rows.size() > 250);
        return rows;
    }

    juce::String findDifference (const juce::StringArray& actual, const juce::StringArray& expected)
    {
        // Goes to the end of the longer list. Beyond its end a StringArray gives an empty string,
        // so a line that one side lacks counts as a difference.
        for (int i = 0; i < juce::jmax (actual.size(), expected.size()); ++i)
            if (actual[i] != expected[i])
                return actual[i].trim() + "   instead of   " + expected[i].trim();

        return {};
    }

    /** Calls function (track, twin, rows, random), which returns the difference that it has found between them: for each property, with two others. */
    template <typename Function>
    void forEachProperty (Function&& function)
    {
        CAPTURE (randomTestSeed());
        juce::Random random (randomTestSeed());
        // Building an instance takes a while, so this pair is used for row after row and replaced
        // only after a failure.
        auto track = std::make_unique<Track>(), twin = std::make_unique<Track>();
        const auto all = findRows (*twin);

        // Takes every row once as the first of its group, or ten times in a long run, with new
        // companions each time.
        for (size_t i = 0; i < all.size() * (isLongRun() ? 10 : 1); ++i)
        {
            Rows rows { all[i % all.size()] };

            // Drawn freely, so the same row may come twice. That does no harm, as undoing it sets
            // the same usual value twice.
            while (rows.size() < 3)
                rows.push_back (all[(size_t) random.nextInt ((int) all.size())]);

            // A mode brings its range only to a knob that has no other, and the range limits the default.
            if (contains (rows, "mode") || contains (rows, "defaultValue"))
                rows.resize (1);

            juce::String names;

            for (const auto& row : rows)
                names << row.control << "." << row.property << " ";

            // Both get the list, because a test may turn "Change" on either of them.
            track->prepare (rows);
            twin->prepare (rows);
            const auto difference = function (*track, *twin, rows, random);
            CAPTURE (names);
            CHECK (difference == "");

            // What went wrong would otherwise still be there for the next rows and be reported
            // again and again.
            if (difference.isNotEmpty())
            {
                track = std::make_unique<Track>();
                twin = std::make_unique<Track>();
            }
        }
    }
}

TEST_CASE ("a property of a control that is changed and changed back leaves no trace, be the window open or closed")
{
    forEachProperty ([] (Track& track, Track& twin, const Rows& rows, juce::Random& random)
    {
        // Applies the rows, then undoes them. The twin is left alone and shows how things should
        // be.
        for (const auto change : { 1.0, 0.0 })
        {
            // Drawn anew for each step, so a change made with an open window may be undone with a
            // closed one, and the other way round.
            track.showWindow (random.nextBool());
            track.turn ("Change", change);
            // After the change the two must differ, or the comparison at the end would prove
            // nothing.
            CHECK ((change == 0.0 || findDifference (track.describe(), twin.describe()) != ""));
            pumpMessages (track.window != nullptr ? 20 : 0);
        }

        // A control that was linked keeps the value of the other one.
        for (const auto& row : rows)
            if (row.property == "linkedTo")
                for (auto* t : { &track, &twin })
                    t->turn (row.control, 1.0);

        auto difference = findDifference (track.describe(), twin.describe());

        // Pictures are worth taking only when the descriptions agree and the window was open for
        // the way back.
        if (difference.isEmpty() && track.window != nullptr)
        {
            twin.showWindow (true);
            const auto takePicture = [] (Track& t) { return t.window->createComponentSnapshot (t.window->getLocalBounds()); };
            // Windows may take a while to settle, so pictures are compared again for up to a
            // second. The last result stays in difference and is what a timeout reports.
            waitUntil ([&] { return (difference = describeDifference (takePicture (track), takePicture (twin))).isEmpty(); }, 1000);
            twin.showWindow (false);
        }

        // Equal values may hide a lost connection, which shows once everything is moved.
        return difference.isEmpty() ? findDifference (track.turnEverything(), twin.turnEverything()) : difference;
    });
}

TEST_CASE ("a control that leaves its macro and its controller, and comes back to them, is as before")
{
    Track track, twin;

    // The tracks are kept from one control to the next, so what an earlier round left behind would
    // show in a later one too.
    for (int i = 0; i < Track::numTurned; ++i)
    {
        track.choose (i, { ParameterMenu::RemoveMacro, ParameterMenu::RemoveController });
        // While the control of the first track has no macro, it is turned to its end by hand; the
        // twin's gets there through its macro.
        twin.root().setMacroControl (i, 127.0f, juce::sendNotification);
        track.turn (Track::turned[i], track.controls().find (Track::turned[i])->getTravel().end);
        track.choose (i, { ParameterMenu::FirstMacro + i, ParameterMenu::FirstController + 20 + i });
        // The description includes the values of the macros, and this round set only the twin's,
        // so it also shows whether the macro has taken on the control's value when it came back.
        CHECK (findDifference (track.describe(), twin.describe()) == "");
        CHECK (findDifference (track.turnEverything(), twin.turnEverything()) == "");
    }
}

TEST_CASE ("projects and presets open as they were saved, whatever the callback of the last control makes of others")
{
    forEachProperty ([] (Track& opened, Track& saved, const Rows& rows, juce::Random& random)
    {
        // Without an interface for macros, presets have none.
        const auto isProject = random.nextBool(), hasMacros = isProject || random.nextBool();

        for (auto* track : { &opened, &saved })
            track->plugin->getMacroManager().setEnabledOnFrontend (hasMacros);

        // The change comes first, so that the random values fit the changed ranges.
        saved.turn ("Change", 1.0);
        saved.turnAtRandom (random);

        if (isProject)
        {
            juce::MemoryBlock project;
            saved.plugin->getStateInformation (project);
            opened.plugin->setStateInformation (project.getData(), static_cast<int> (project.getSize()));
        }
        else
        {
            opened.plugin->getUserPresetHandler().loadUserPreset (saved.plugin->getUserPresetHandler().createUserPresetTree(), false);
            waitForState (*opened.plugin);
        }

        // Taken while the change is still in force, before both are turned back for the next rows.
        const auto difference = findDifference (opened.describe(), saved.describe());

        for (auto* track : { &opened, &saved })
            track->turn ("Change", 0.0);

        // No state has the steps of a slider pack that shows those of a module.
        return difference.isEmpty() && ! contains (rows, "processorId") ? findDifference (opened.turnEverything(), saved.turnEverything()) : difference;
    });
}

} // namespace orva::test
