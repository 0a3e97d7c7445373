/*
 * Compiles scripts again in plugins that already exist and checks what remains: the effect of a
 * deleted line has to go, while what a person has turned, drawn or loaded has to stay. Module
 * trees are built in a HeadlessInstance and made into plugins with createPlugin; a test then sets
 * a new snippet text, compiles it and reads modules, controls or the graph. Two tests choose their
 * edits at random and compare with a second plugin, made fresh from the present text and given the
 * same turns or presses. The others go through fixed steps with known results.
 */
#include <doctest/doctest.h>

#include "core/controller/SampleManager.h"
#include "core/data/AudioSampleProcessor.h"
#include "core/effects/EffectProcessorChain.h"
#include "core/effects/EffectSlot.h"
#include "modules/midi/MidiPlayer.h"
#include "nodes/network/DspNetwork.h"
#include "nodes/network/GraphActions.h"
#include "plugin/FrontendProcessorEditor.h"
#include "scripting/content/Content.h"
#include "scripting/content/components/ScriptSliderPack.h"
#include "scripting/content/components/ScriptTable.h"
#include "tests/plugin/TestInstrument.h"
#include "tests/sampler/SamplerInstance.h"
#include "tests/support/AddModule.h"
#include "tests/support/Messages.h"
#include "tests/support/OffscreenWindow.h"
#include "tests/support/player/RunLength.h"
#include "ui/widgets/TableEditor.h"

#include <future>
#include <map>
#include <set>

using namespace orva;
using namespace orva::test;

namespace
{
    // The plugin needs a script module with the ID "Interface", because the search result is
    // dereferenced at once. The plugins with the scripts S0 and S1 have a finder of their own.
    JavascriptMidiProcessor& findScript (FrontendProcessor& plugin)
    {
        return dynamic_cast<JavascriptMidiProcessor&> (*Processor::findProcessorWithId (plugin.getMainSynthChain(), "Interface"));
    }

    /** From files that have nothing but the script. */
    std::unique_ptr<FrontendProcessor> createInstrument (const juce::String& script)
    {
        createFrontendProcessor();      // registers the modules
        HeadlessInstance instance;
        instance.setEnableGlobalRecompile (false);
        auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 8));
        // The generated scripts and describe() look these modules up as "First" and "Movement", so
        // a new name here has to be changed there too.
        auto synth = root.getFactoryType()->createProcessorByType ("SineSynth", "First");
        auto& gain = dynamic_cast<Chain&> (*synth->getChildProcessor (ModulatorSynth::GainModulation));
        addModule (gain, "LFO", "Movement");
        root.getHandler()->add (std::move (synth), nullptr);
        addScript (instance, root, "Interface", script);
        return createPlugin (root);
    }

    /** A script as an instrument maker writes it: controls that show things, turn a module and open pages, and a signal graph. Each control has an
        attribute of the module for itself, so that it doesn't matter which was turned last. */
    class EditedScript
    {
    public:
        // Starts with six knobs, C0 to C5, and three gain nodes, of which the first is created by
        // the script but not put into the graph.
        explicit EditedScript (juce::Random& r) : random (r)
        {
            for (int i = 0; i < numControls; ++i)
                controls.push_back ({ .name = "C" + juce::String (i), .type = "Knob", .text = "Text", .action = {}, .attribute = attributes[i] });

            for (int i = 0; i < 3; ++i)
                nodes.push_back ({ i == 0 ? juce::String() : "node" + juce::String (i), "core.gain", i > 0, {} });
        }

        // Changes the description by one random step; nothing reaches a plugin until the text from
        // write() is set and compiled. A step can also leave things as they are, for example when
        // the type that is picked is the one the control has already.
        void edit()
        {
            auto& control = pick (controls);

            switch (random.nextInt (14))
            {
                case 0:     control.type = pickText ({ "Knob", "Button", "ComboBox", "Label", "Panel", "SliderPack", "Table" }); break;
                case 1:     control.start = random.nextInt (3); break;
                case 2:     control.isSaved = ! control.isSaved; break;
                case 3:     control.text = pickText ({ "Volume", "Tone", "Dry" }); break;
                case 4:     control.width = 20 + random.nextInt (100); break;
                // The attribute line is in the list twice, which gives it two chances in six
                // instead of one. The words in capitals are placeholders that write() fills in for
                // the control that has the action.
                case 5:     control.action = pickText ({ "", "SHOWN.set ('text', 'Value ' + value);", "PAGE.showControl (value > 0.5);", "OTHER.setValue (value > 0.5 ? 3 : 1);",
                                                         "synth.setAttribute (synth.ATTRIBUTE, value > 0.5 ? 0.75 : 0.25);", "synth.setAttribute (synth.ATTRIBUTE, value > 0.5 ? 0.75 : 0.25);" }); break;
                // Whole controls change places, so name, attribute and action stay together and
                // only the order of creation differs. If both picks hit the same control, nothing
                // changes.
                case 6:     std::swap (pick (controls), pick (controls)); break;
                case 7:     height = 300 + random.nextInt (200); break;
                case 8:     pick (nodes).path = pickText ({ "core.gain", "math.tanh", "math.mul", "container.chain" }); break;
                // At least one node stays, since pick() can't choose from an empty list. Nodes are
                // added and removed at the end only, so the size is a free number for the ID: with
                // three nodes, the new one at index 3 becomes "node3".
                case 9:     nodes.size() > 1 && random.nextBool() ? nodes.pop_back() : nodes.push_back ({ "node" + juce::String (nodes.size()), "math.add", random.nextBool(), {} }); break;
                case 10:    control.isConnected = ! control.isConnected; break;
                case 11:    hasGraph = ! hasGraph; break;
                case 12:    isSoundSet = ! isSoundSet; break;
                case 13:    pick (nodes).settings = pickText ({ "", ".setBypassed (true)", ".getParameterReference (0).setValueAndStoreAsync (0.25)", ".getParameterReference (0).addConnectionFrom ('ramp')" }); break;
            }
        }

        // The text depends on nothing but the description, so two calls without an edit in between
        // give the same script. That is what lets the edited and the fresh plugin run equal texts.
        juce::String write() const
        {
            juce::String script;
            script << "Content.makeFrontInterface (600, " << height << ");\nconst var synth = Synth.getChildSynth ('First');\n";

            // The helpers are written before the controls whose callbacks use them, and in the
            // order of their numbers, so swapping two controls doesn't move them. Their names
            // don't begin with a "C", which keeps the random turns of the test away from them.
            for (int i = 0; i < numControls; ++i)
                script << juce::String ("const var shown# = Content.addLabel ('Shown#', 0, 0); shown#.set ('text', 'Nothing yet');\n"
                                        "const var page# = Content.addPanel ('Page#', 0, 0); page#.showControl (false);\n"
                                        "const var other# = Content.addKnob ('Other#', 0, 0); other#.set ('max', 10); other#.set ('saveInPreset', false);\n").replace ("#", juce::String (i));

            for (const auto& c : controls)
            {
                script << "const var " << c.name << " = Content.add" << c.type << " ('" << c.name << "', 0, 0); " << c.name << ".set ('saveInPreset', " << (c.isSaved ? "true" : "false") << "); "
                       << c.name << ".set ('text', '" << c.text << "'); " << c.name << ".set ('width', " << c.width << "); " << c.name << ".set ('defaultValue', " << c.start << ");\n";

                // The doubled backslash leaves "\n" for the script to read, which makes four items
                // of the string. The values 1 to 3 that turn() gives to a box are all within that
                // range.
                if (c.type == "ComboBox")
                    script << c.name << ".set ('items', 'A\\nB\\nC\\nD');\n";

                if (c.isConnected)
                    script << c.name << ".set ('processorId', 'First'); " << c.name << ".set ('parameterId', '" << c.attribute << "');\n";

                // The number behind the "C" chooses the helpers: for C3, "OTHER.setValue" becomes
                // "other3.setValue" and "synth.ATTRIBUTE" becomes "synth.Gain" or whichever
                // attribute belongs to that control. An empty action still gives a callback, one
                // that does nothing. Tables and slider packs get none.
                if (c.type != "Table" && c.type != "SliderPack")
                    script << "inline function on" << c.name << " (control, value) { "
                           << c.action.replace ("SHOWN", "shown" + c.name.substring (1)).replace ("PAGE", "page" + c.name.substring (1)).replace ("OTHER", "other" + c.name.substring (1)).replace ("ATTRIBUTE", c.attribute) << " }\n"
                           << c.name << ".setControlCallback (on" << c.name << ");\n";
            }

            // These lines reach three places that describe() has to cover: the synth "First", the
            // module that the script itself sits in, and the modulator below "First".
            if (isSoundSet)
                script << "synth.setBypassed (true); Synth.setAttribute (1, 0.25); Synth.getModulator ('Movement').setIntensity (0.25);\n";

            if (! hasGraph)
                return script;

            // The ramp is created whatever the random nodes are, because a node's settings may
            // connect a parameter to 'ramp'.
            script << "const var graph = Engine.createDspNetwork ('dsp');\ngraph.create ('core.ramp', 'ramp').setParent (graph, 0);\nvar node;\n";

            for (const auto& node : nodes)
            {
                script << "node = graph.create ('" << node.path << "', '" << node.id << "');" << (node.isHeard ? " node.setParent (graph, -1);" : "");

                // For a chain, settings that ask for parameter 0 are left out and just the bypass
                // is written. The setting stays in the description, so it returns to the text when
                // the node gets another path.
                if (node.settings.isNotEmpty() && (node.path != "container.chain" || node.settings.startsWith (".setB")))
                    script << " node" << node.settings << ";";

                script << "\n";
            }

            return script;
        }

    private:
        struct Control
        {
            // The action holds placeholders, not finished script text. The attribute is given once
            // in the constructor and isn't edited afterwards, so no two controls connect to or set
            // the same one.
            juce::String name, type, text, action;
            juce::String attribute;
            int start = 0, width = 100;
            bool isSaved = true, isConnected = false;
        };

        struct Node
        {
            juce::String id, path;
            // Without this the node is created but gets no parent, so it exists outside the graph.
            bool isHeard;
            juce::String settings;
        };

        // The list must not be empty. The reference points into the vector, so it is good only
        // until the list grows or shrinks.
        template <typename Type>
        Type& pick (std::vector<Type>& list)                        { return list[static_cast<size_t> (random.nextInt (static_cast<int> (list.size())))]; }
        juce::String pickText (const juce::StringArray& texts)      { return texts[random.nextInt (texts.size())]; }

        static constexpr int numControls = 6;
        // Needs at least numControls entries, as the constructor takes the entry with the index of
        // the control. All have to be attributes of the synth "First", and all different.
        static constexpr std::array attributes { "Gain", "Balance", "KillFadeTime", "OctaveTranspose", "SemiTones", "SaturationAmount" };

        // This is the generator of the test, not a copy, so edits and turns draw from one sequence
        // and a single seed fixes both. It has to outlive this object.
        juce::Random& random;
        std::vector<Control> controls;
        std::vector<Node> nodes;
        int height = 400;
        bool hasGraph = true, isSoundSet = false;
    };

    /** As a person does with its widget. */
    void turn (JavascriptMidiProcessor& script, ScriptingApi::ScriptComponent& control, double amount)
    {
        // With an amount from 0 up to but not including 1, this is a whole number from 0 to 99. An
        // amount of 0.5 gives 50, so a label gets "Typed 50" and a button, box or panel gets 1 +
        // 50 % 3 = 3.
        const auto number = static_cast<int> (amount * 100.0);

        if (auto* table = dynamic_cast<ScriptingApi::ScriptTable*> (&control))
        {
            // Starting from a reset table makes the result depend on the amount alone. Otherwise
            // points from earlier turns would pile up in the edited plugin, while the fresh one is
            // given just the last turn.
            table->getTable()->reset();
            table->getTable()->addGraphPoint ({ 0.5f, static_cast<float> (amount), 0.5f });
            table->getTable()->restoreData (table->getTable()->exportData());       // in their order
        }
        else if (auto* pack = dynamic_cast<ScriptingApi::ScriptSliderPack*> (&control))
        {
            // The sliders are set without a notification, and the script is told once afterwards,
            // when all of them have their new value.
            for (int i = 0; i < pack->getSliderPackData()->getNumSliders(); ++i)
                pack->getSliderPackData()->setValue (i, static_cast<float> (amount), juce::dontSendNotification);

            script.controlCallback (pack, 0);
        }
        else if (control.getObjectName().toString() == "ScriptLabel")
        {
            // A label's value is text, which the float of setControlValue can't carry, so the
            // value is set directly and the callback is called by hand.
            control.setValue ("Typed " + juce::String (number));
            script.controlCallback (&control, control.getValue());
        }
        else
        {
            // Knobs take the amount as it is, so their callbacks can see values on both sides of
            // 0.5. The other types get 1, 2 or 3, which is above 0.5 in each case.
            const auto isKnob = control.getObjectName().toString() == "ScriptSlider";
            script.setControlValue (script.getScriptingContent()->getComponents().indexOf (control.getName()), static_cast<float> (isKnob ? amount : 1 + number % 3));
        }
    }

    // Puts everything that a compilation may influence into lines of text, so that two plugins can
    // be compared line by line and a failure can show the first line that differs. The error
    // message comes first, which makes a failed compilation the first difference to be reported.
    juce::StringArray describe (FrontendProcessor& plugin)
    {
        const auto& script = findScript (plugin);
        const auto& content = *script.getScriptingContent();
        // Stays in place until the function returns, so it covers both reads of the content's
        // trees below.
        const ScriptingApi::Content::ScopedTreeAccess access (content);

        juce::StringArray lines { script.getLastResult().getErrorMessage(), juce::String (content.getWidth()) + " x " + juce::String (content.getHeight()) };
        lines.addLines (Processor::findProcessorWithId (plugin.getMainSynthChain(), "First")->exportAsValueTree().toXmlString());
        // The script can set this attribute of the main chain, and the tree of "First" above
        // doesn't contain it.
        lines.add (juce::String (plugin.getMainSynthChain()->getAttribute (1)));
        lines.addLines (content.exportAsValueTree (ScriptingApi::Content::Controls::all).toXmlString());
        lines.addLines (content.getContentProperties().toXmlString());

        // Without a graph in the script there may be no active network. The list is then shorter,
        // which the comparison notices as well.
        if (const auto graph = script.getActiveNetwork())
            lines.addLines (graph->copyTree().toXmlString());

        return lines;
    }
}

// Each round starts one plugin and takes it through six compilations. Before each of them some
// controls are turned and the text is edited; after it a fresh plugin is made from the same text,
// the turns that still count are repeated there, and both descriptions have to agree.
TEST_CASE ("A script that was edited and compiled again gives what a new start gives, and keeps what somebody has turned")
{
    // Every random choice below comes from this one generator, so the printed seed is enough to
    // get the same sequence again. How many rounds fit in depends on the time.
    const auto seed = randomTestSeed();
    MESSAGE ("ORVA_SEED=", seed);
    juce::Random random (seed);
    const auto end = juce::Time::getMillisecondCounterHiRes() + 1000.0 * randomTestSeconds();

    // The time is checked between rounds only, so a round that has begun goes through all its
    // compilations unless a check ends the test.
    while (juce::Time::getMillisecondCounterHiRes() < end)
    {
        EditedScript text (random);
        const auto edited = createInstrument (text.write());
        // Holds the last turn of each control by name, with the type the control had then, because
        // an edit can bring back the same name as another type.
        std::map<juce::String, std::pair<juce::Identifier, double>> turned;

        for (int i = 0; i < 6; ++i)
        {
            for (auto* control : findScript (*edited).getScriptingContent()->getComponents())
                if (const auto name = control->getName().toString(); name.startsWithChar ('C') && random.nextInt (4) == 0)
                {
                    const auto amount = random.nextDouble();
                    // A turn that leaves the exported state as it was isn't noted, and so isn't
                    // repeated on the fresh plugin: to the edited one it looks as if nobody had
                    // touched the control. Once a control is noted, each later turn replaces the
                    // amount, also one that changes nothing, since the last amount is the one to
                    // repeat.
                    const auto before = control->exportAsValueTree();
                    turn (findScript (*edited), *control, amount);

                    if (turned.contains (name) || ! control->exportAsValueTree().isEquivalentTo (before))
                        turned[name] = { control->getObjectName(), amount };
                }

            for (int numEdits = random.nextInt (4) + 1; --numEdits >= 0;)
                text.edit();

            // The text with the mistake is tried in about one of three passes, and the right text
            // follows in each pass. The comparison therefore sees the state after a good
            // compilation, which must not show that a failed one came before it.
            for (const auto* mistake : { "nothing();", "" })
                if (*mistake == 0 || random.nextInt (3) == 0)
                {
                    findScript (*edited).getSnippet (0)->setText (text.write() + mistake, true);
                    findScript (*edited).compileScript();
                }

            const auto fresh = createInstrument (text.write());
            // The generated text itself has to be valid. Otherwise two plugins with the same error
            // could agree without having tested much.
            REQUIRE (findScript (*fresh).getLastResult().getErrorMessage() == "");

            for (auto* control : findScript (*fresh).getScriptingContent()->getComponents())
            {
                const auto found = turned.find (control->getName().toString());

                // A turn counts as long as the control keeps its type. If C2 was turned as a knob
                // and is a button now, the entry is erased for good, so C2 begins with its default
                // even if a later edit makes it a knob again. A change there and back between two
                // compilations goes unnoticed here, and the turn stays.
                if (found != turned.end() && found->second.first == control->getObjectName())
                    turn (findScript (*fresh), *control, found->second.second);
                else if (found != turned.end())
                    turned.erase (found);
            }

            const auto present = describe (*edited), expected = describe (*fresh);

            // Runs to the end of the longer list, so additional lines on either side are found.
            // Reading a StringArray beyond its end gives an empty string.
            for (int line = 0; line < juce::jmax (present.size(), expected.size()); ++line)
                if (present[line] != expected[line])
                {
                    FAIL ("compilation ", i + 1, ": ", present[line].toStdString(), "\ninstead of ", expected[line].toStdString(), "\n", text.write().toStdString());
                    break;
                }
        }
    }
}

namespace
{
    /** What scripts can change outside of themselves, and what lasts. FOLDER has two sample maps and a sound. */
    const char* const lastingLines[]
    {
        "Synth.getTableProcessor ('Movement').addTablePoint (0, 0.3, 0.8);",
        "Synth.getTableProcessor ('Movement').setTablePoint (0, 1, 1.0, 0.25, 0.5);",
        "Content.getComponent ('Table').set ('processorId', 'Movement');",
        "Synth.getRoutingMatrix ('Sine').addConnection (0, 1);",
        "Synth.getChildSynth ('Sine').getRoutingMatrix().removeConnection (1, 1);",
        "Synth.getRoutingMatrix ('Sampler').addConnection (0, 1);",
        "Synth.getTableProcessor ('Sampler').addTablePoint (0, 0.3, 0.8);",
        "Synth.getSlotFX ('Slot').clear();",
        "Synth.getChildSynth ('Sampler').restoreState (Synth.getChildSynth ('Other sampler').exportState());",
        "Synth.getMidiPlayer ('Player').create (3, 4, 2);",
        "Synth.getMidiProcessor ('Player').asMidiPlayer().setTimeSignature ({ 'Nominator': 5, 'Denominator': 4, 'NumBars': 1 });",
        "Synth.getAudioSampleProcessor ('Looper').setFile ('FOLDER/room.wav');",
        "Synth.getAudioSampleProcessor ('Looper').setSampleRange (100, 2000);",
        "Synth.getSlotFX ('Slot').setEffect ('Delay').setAttribute (0, 100);",
        "Synth.getSampler ('Sampler').loadSampleMap ('FOLDER/A.xml');",
        "Synth.getSampler ('Sampler').loadSampleMap ('FOLDER/B.xml');",
        "if (Synth.getSampler ('Sampler').getNumMicPositions() > 1) Synth.getSampler ('Sampler').purgeMicPosition ('Room', true);",
        "Synth.getSampler ('Sampler').setSoundPropertyForAllSamples (Synth.getSampler ('Sampler').Volume, -6);",
        "Synth.getSampler ('Sampler').clearSampleMap();",
        "Synth.getSampler ('Sampler').enableRoundRobin (false);",
        "Synth.getSampler ('Sampler').setAttribute (Synth.getChildSynth ('Sampler').PreloadSize, 16384);",
        "Synth.getChildSynth ('Sampler').setAttribute (Synth.getChildSynth ('Sampler').VoiceAmount, 7);",
        "Synth.getChildSynth ('Sine').setAttribute (0, 0.25);",
        "Synth.getChildSynth ('Sine').setAttribute (0, 0.75);",
        "Synth.getChildSynth ('Sine').setBypassed (true);",
        "Synth.getChildSynth ('Sine').setAttribute (1, Synth.getChildSynth ('Sine').getAttribute (1) + 0.25);",
        "Synth.getModulator ('Movement').restoreState (Synth.getModulator ('Other movement').exportState());",
        "Synth.getChildSynth ('Sine').addModulator (1, 'Constant', 'Added').setIntensity (0.5);",
        "Synth.getChildSynth ('Sine').addModulator (1, 'ScriptTimeVariantModulator', 'Added script').setIntensity (0.5);",
        "Synth.getMidiProcessor ('OTHER').setAttribute (0, 0.75);",
        "if (Synth.getIdList ('LFO Modulator').contains ('Removed')) Synth.removeModulator (Synth.getModulator ('Removed'));",
        "Synth.getChildSynth ('Filled').restoreState (Synth.getChildSynth ('Empty').exportState());",
        "Synth.getChildSynth ('Filled').restoreState (Synth.getChildSynth ('Filled').exportState());",
        "if (Synth.getIdList ('Sine Wave Generator').contains ('Deep')) Synth.getChildSynth ('Deep').setAttribute (0, 0.75);",
        "if (Synth.getIdList ('Sine Wave Generator').contains ('Deep')) Synth.getRoutingMatrix ('Deep').removeConnection (1, 1);",
        "Synth.setMacroControl (2, 64);",
        "Globals.knob = Content.getComponent ('Knob');",
        "if (isDefined (Globals.knob)) Globals.knob.set ('tooltip', 'from OTHER');"
    };

    /** Lines that scripts have in "onInit", or behind a button. */
    struct ScriptOfLines
    {
        // Writes the lines of place 1 straight into the text and those of place 2 into button
        // callbacks. "OTHER" becomes the ID of the other script, which is how one script can
        // change the other; the search heeds upper and lower case, so 'Other sampler' is left
        // alone.
        juce::String write (const juce::String& other, const juce::File& folder) const
        {
            juce::String script ("Content.makeFrontInterface (600, 400); Content.addKnob ('Knob', 0, 0); Content.addTable ('Table', 0, 0);\n"), buttons;

            for (size_t i = 0; i < places.size(); ++i)
            {
                const auto line = juce::String (lastingLines[i]).replace ("OTHER", other).replace ("FOLDER", folder.getFullPathName());

                if (places[i] == 1)
                    script << line << "\n";

                buttons << juce::String ("const var b# = Content.addButton ('B#', 0, 0); inline function on# (control, value) { if (value) { ").replace ("#", juce::String (i))
                        << (places[i] == 2 ? line : juce::String()) << juce::String (" } } b#.setControlCallback (on#);\n").replace ("#", juce::String (i));
            }

            return script + buttons;
        }

        // One entry for each of the lines above: 0 means the script doesn't have it, 1 that it
        // runs in "onInit", 2 that it runs when its button is pressed. The size follows the list,
        // so a new line needs no change here.
        std::array<int, std::size (lastingLines)> places {};
    };

    /** But for who has chosen the effect in a slot, which matters only to effects that have scripts or modulators, and for samples that were loaded
        before. */
    juce::String describeAll (FrontendProcessor& plugin)
    {
        const auto* sampler = dynamic_cast<ModulatorSampler*> (Processor::findProcessorWithId (plugin.getMainSynthChain(), "Sampler"));
        const auto tree = plugin.getMainSynthChain()->exportAsValueTree().toXmlString();
        // The round robin state is added as text behind the tree, so that a difference in it fails
        // the same comparison. The sampler has to exist, as the pointer is used unchecked.
        return tree.replace (" EffectIsChosen=\"1\"", "").replace ("Duplicate=\"1\"", "Duplicate=\"0\"") + (sampler->isRoundRobinCycling() ? "cycles" : "");
    }
}

// Two scripts, S0 and S1, share one instrument and may change the same modules and each other. In
// each step one of them is edited, has a button pressed and is compiled, while the other keeps
// running. The result must equal that of a fresh plugin with both present texts, on which the
// buttons that were pressed so far are pressed again.
TEST_CASE ("Nothing stays of a line that was deleted")
{
    const SampleFolder folder;

    for (const auto* name : { "close.wav", "room.wav" })
        folder.addWave (name, olac::test::makeSignal (1, 20000));

    auto sample = SamplerInstance::makeSample ("close.wav");
    // The map gets copies because a ValueTree can have only one parent, and the sample itself is
    // needed for the second map. The copies are also taken before the two files are added below,
    // so those end up in map B alone.
    juce::ValueTree ("samplemap", { { "ID", "A" } }, { sample.createCopy(), sample.createCopy() }).createXml()->writeTo (folder["A.xml"]);

    for (const auto* name : { "{PROJECT_FOLDER}close.wav", "{PROJECT_FOLDER}room.wav" })
        sample.appendChild ({ "file", { { "FileName", name } } }, nullptr);

    juce::ValueTree ("samplemap", { { "ID", "B" }, { "MicPositions", "Close;Room;" } }, { sample }).createXml()->writeTo (folder["B.xml"]);

    // Both the edited and the fresh plugins come from here, so they have the same modules in the
    // same order and differ only by their scripts and by what has happened since.
    const auto create = [&] (const std::array<ScriptOfLines, 2>& scripts)
    {
        createFrontendProcessor();      // registers the modules
        HeadlessInstance instance { SamplerInstance::makeParts() };
        instance.setEnableGlobalRecompile (false);
        auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 8));

        addModule (root.getMidiProcessorChain(), "MidiPlayer", "Player");
        addScript (instance, root, "S0", scripts[0].write ("S1", folder.folder));
        addScript (instance, root, "S1", scripts[1].write ("S0", folder.folder));
        addModule (root.getEffectChain(), "SlotFX", "Slot");
        addModule (root, "StreamingSampler", "Sampler");
        addModule (root, "StreamingSampler", "Other sampler");
        addModule (root, "AudioLooper", "Looper");
        addModule (root, "SineSynth", "Sine");

        addModule (root, "SynthChain", "Filled");
        addModule (root, "SynthChain", "Empty");
        addModule (dynamic_cast<Chain&> (*Processor::findProcessorWithId (&root, "Filled")), "SineSynth", "Deep");

        // Index 3 is the synth "Sine", behind the two samplers and the looper. A further sound
        // generator added before it would shift this number.
        for (const auto* id : { "Movement", "Removed", "Other movement" })
            addModule (dynamic_cast<Chain&> (*root.getHandler()->getProcessor (3)->getChildProcessor (ModulatorSynth::GainModulation)), "LFO", id);

        // Saved macros would take back at the start what "onInit" has turned.
        auto modules = root.exportAsValueTree();
        modules.removeChild (modules.getChildWithName ("macro_controls"), nullptr);
        return createPlugin (modules);
    };

    const auto findModule = [] (FrontendProcessor& plugin, int script) -> auto&
    {
        return dynamic_cast<JavascriptMidiProcessor&> (*Processor::findProcessorWithId (plugin.getMainSynthChain(), "S" + juce::String (script)));
    };

    const auto press = [] (JavascriptMidiProcessor& script, int button)
    {
        // The value 1 is what the "if (value)" in the callback asks for. Nothing lets the button
        // go again.
        script.setControlValue (script.getScriptingContent()->getComponents().indexOf ("B" + juce::String (button)), 1.0f);
    };

    const auto seed = randomTestSeed();
    MESSAGE ("ORVA_SEED=", seed);
    juce::Random random (seed);
    const auto end = juce::Time::getMillisecondCounterHiRes() + 1000.0 * randomTestSeconds();

    while (juce::Time::getMillisecondCounterHiRes() < end)
    {
        std::array<ScriptOfLines, 2> scripts;
        // As sets, these keep neither repetitions nor the order of the presses: the fresh plugin
        // gets each button once, in the order of the numbers.
        std::array<std::set<int>, 2> pressed;
        const auto edited = create (scripts);
        // Collects the steps in words for the failure message, because the final texts don't show
        // how the plugin got there.
        juce::String history;

        for (int i = 0; i < 8; ++i)
        {
            const auto chosen = random.nextInt (2);
            auto& places = scripts[static_cast<size_t> (chosen)].places;

            for (int numEdits = random.nextInt (3) + 1; --numEdits >= 0;)
            {
                const auto line = random.nextInt (static_cast<int> (places.size()));
                auto& place = places[static_cast<size_t> (line)];
                // A line that is present goes out first and can come back in the other place with
                // a later edit, as in 1, 0, 2. The same line may be picked twice in one step,
                // which can leave it as it was.
                place = place == 0 ? 1 + random.nextInt (2) : 0;
                history << "S" << chosen << (place == 0 ? " without " : place == 1 ? " with " : " with a button for ") << lastingLines[line] << "\n";
            }

            const auto button = random.nextInt (static_cast<int> (places.size()));
            history << "S" << chosen << " button " << button << "\n";
            // The edits above are not compiled yet, so this runs what the button had behind it in
            // the previous text. If the line behind it has since been deleted, the compilation
            // below has to take back what the press has just done.
            press (findModule (*edited, chosen), button);
            pressed[static_cast<size_t> (chosen)].insert (button);

            for (const auto* mistake : { "nothing();", "" })
                if (*mistake == 0 || random.nextInt (4) == 0)
                {
                    // The other script's name is worked out as in create(): for 0 it is "S1", for
                    // 1 it is "S0". With another name the two plugins would run different texts.
                    findModule (*edited, chosen).getSnippet (0)->setText (scripts[static_cast<size_t> (chosen)].write ("S" + juce::String (1 - chosen), folder.folder) + mistake, true);
                    findModule (*edited, chosen).compileScript();
                    history << "S" << chosen << " is compiled" << (*mistake != 0 ? " with a mistake\n" : "\n");
                }

            const auto fresh = create (scripts);

            // The presses come after both scripts have been compiled, and they use the present
            // texts. A button whose line is gone therefore does nothing here, which is just what
            // is expected of the edited plugin.
            for (int script = 0; script < 2; ++script)
                for (const auto index : pressed[static_cast<size_t> (script)])
                    press (findModule (*fresh, script), index);

            const auto present = juce::StringArray::fromLines (describeAll (*edited)), expected = juce::StringArray::fromLines (describeAll (*fresh));

            for (int line = 0; line < juce::jmax (present.size(), expected.size()); ++line)
                if (present[line] != expected[line])
                {
                    FAIL (present[line].toStdString(), "\ninstead of ", expected[line].toStdString(), "\n", history.toStdString());
                    break;
                }
        }
    }
}

// In each case a script line has changed a module first, and then a person changes the same module
// by hand. What the module exports at that point has to survive six compilations, all of which
// still contain the line.
TEST_CASE ("What somebody has drawn, recorded or dropped in stays, also where a script had made something else")
{
    const SampleFolder folder;

    for (const auto* name : { "a.wav", "b.wav" })
        folder.addWave (name, olac::test::makeSignal (1, 20000));

    const auto record = [] (Processor& module)
    {
        OrvaMidiSequence::Ptr phrase = new OrvaMidiSequence();
        // Seven beats differ from the three of the phrase that the script creates, so the
        // comparison can tell the two phrases apart.
        phrase->setTimeSignature ({ .nominator = 7 });
        dynamic_cast<MidiPlayer&> (module).clearSequences (false);
        dynamic_cast<MidiPlayer&> (module).addSequence (phrase, true);
    };

    const auto draw = [] (Processor& module)
    {
        auto& table = *dynamic_cast<LookupTableProcessor&> (module).getTable (0);
        table.addGraphPoint ({ 0.5f, 0.25f, 0.5f });
        table.restoreData (table.exportData());     // in their order
    };

    const auto choose = [] (Processor& module)      { dynamic_cast<EffectSlot&> (module).setEffect ("PhaseFX"); };
    const auto drop = [&] (Processor& module)       { dynamic_cast<AudioSampleProcessor&> (module).setLoadedFile (folder["b.wav"].getFullPathName()); };

    // Each case has the script line, the module that is watched and what the person does to it. In
    // most of them both change the same thing; with the intensity and the routing the script
    // changes another side of the module, and both changes have to be there afterwards.
    const std::tuple<juce::String, juce::String, std::function<void (Processor&)>> cases[]
    {
        { "Synth.getMidiPlayer ('Player').create (3, 4, 2);", "Player", record },
        { "Synth.getTableProcessor ('Movement').addTablePoint (0, 0.3, 0.8);", "Movement", draw },
        { "Synth.getModulator ('Movement').setIntensity (0.5); Synth.getModulator ('Movement').setBypassed (true);", "Movement", draw },
        { "Synth.getAudioSampleProcessor ('Looper').setFile ('" + folder["a.wav"].getFullPathName() + "');", "Looper", drop },
        { "Synth.getRoutingMatrix ('Looper').addConnection (0, 1);", "Looper", drop },
        { "Synth.getSlotFX ('Slot').setEffect ('Delay').setAttribute (0, 100);", "Slot", choose }
    };

    for (const auto& [line, id, act] : cases)
    {
        createFrontendProcessor();      // registers the modules
        HeadlessInstance instance;
        instance.setEnableGlobalRecompile (false);
        auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 8));
        addModule (root.getMidiProcessorChain(), "MidiPlayer", "Player");
        addScript (instance, root, "Interface", line);
        addModule (root.getEffectChain(), "SlotFX", "Slot");
        addModule (root, "AudioLooper", "Looper");
        // The looper is the one sound generator here, so it has index 0 and the LFO modulates its
        // gain.
        addModule (dynamic_cast<Chain&> (*root.getHandler()->getProcessor (0)->getChildProcessor (ModulatorSynth::GainModulation)), "LFO", "Movement");

        const auto plugin = createPlugin (root);
        auto& module = *Processor::findProcessorWithId (plugin->getMainSynthChain(), id);
        act (module);
        // Taken when the line of the script and the act of the person have both taken effect, so
        // the expected state can contain parts of both.
        const auto expected = module.exportState (false);

        // The mistake stands before the line twice in a row and later behind it, with good
        // compilations in between, so neither a repeated failure nor one at the end of the text
        // may cost the person's work. The state is compared after the good ones only.
        for (const auto& script : { line, "nothing(); " + line, "nothing(); " + line, line, line + " nothing();", line })
        {
            CAPTURE (script.toStdString());
            findScript (*plugin).getSnippet (0)->setText (script, true);
            findScript (*plugin).compileScript();
            CHECK (findScript (*plugin).getLastResult().wasOk() == ! script.contains ("nothing"));

            if (findScript (*plugin).getLastResult().wasOk())
                CHECK (module.exportState (false).toXmlString() == expected.toXmlString());
        }
    }
}

TEST_CASE ("What a script has changed in a table goes with its line, also where a control shows the table")
{
    const juce::String start ("Content.makeFrontInterface (600, 400); Content.addTable ('Shape', 0, 0).set ('processorId', 'Movement');"
                              "const var button = Content.addButton ('Add', 0, 0);"),
                       line ("inline function add (control, value) { if (value) Synth.getTableProcessor ('Movement').addTablePoint (0, 0.3, 0.8); } button.setControlCallback (add);");
    const auto plugin = createInstrument (start + line);
    auto& script = findScript (*plugin);
    // The reference is taken once and read after each compilation, so the module has to keep the
    // same table object throughout.
    const auto& table = *dynamic_cast<LookupTableProcessor&> (*Processor::findProcessorWithId (plugin->getMainSynthChain(), "Movement")).getTable (0);
    // Index 1 is the button, as the table control was added first. The press adds a third point to
    // the two that the table has at the start.
    script.setControlValue (1, 1.0f);

    // With the line still there, two compilations leave three points and don't add a fourth or
    // fifth. Without it the table is back at two.
    for (const auto& [text, numPoints] : { std::pair (start + line, 3), std::pair (start + line, 3), std::pair (start, 2) })
    {
        script.getSnippet (0)->setText (text, true);
        script.compileScript();
        CHECK (static_cast<int> (table.getGraphPoints().size()) == numPoints);
    }
}

// The sampler's settings and its map come from the script, so each compilation asks for the same
// things again. Checks that the sound object stays the same one and that the memory use doesn't
// change, while another thread calls processBlock.
TEST_CASE ("A compilation leaves samples alone that the script wants again, while a host plays")
{
    const SampleFolder folder;
    folder.addWave ("close.wav", olac::test::makeSignal (1, 60000));
    juce::ValueTree ("samplemap", { { "ID", "A" } }, { SamplerInstance::makeSample ("close.wav") }).createXml()->writeTo (folder["A.xml"]);

    createFrontendProcessor();      // registers the modules
    HeadlessInstance instance { SamplerInstance::makeParts() };
    instance.setEnableGlobalRecompile (false);
    auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, "Root", 8));
    addScript (instance, root, "Interface", "const var s = Synth.getSampler ('Sampler'); const var attributes = Synth.getChildSynth ('Sampler');"
                                            "s.setAttribute (attributes.PreloadSize, 16384); s.setAttribute (attributes.VoiceAmount, 7); s.enableRoundRobin (false);"
                                            "const var routing = Synth.getRoutingMatrix ('Sampler');"
                                            "const var map = Content.addButton ('Map', 0, 0); inline function load (control, value) { s.loadSampleMap ('" + folder["A.xml"].getFullPathName() + "'); routing.removeConnection (1, 1); }"
                                            "map.setControlCallback (load);");
    addModule (root, "StreamingSampler", "Sampler");

    const auto plugin = createPlugin (root);
    const auto& sampler = dynamic_cast<ModulatorSampler&> (*Processor::findProcessorWithId (plugin->getMainSynthChain(), "Sampler"));
    // Nobody has pressed the button. Its callback loads the map whatever the value is, and the
    // sound that is required here shows that it has already run while the plugin was made.
    REQUIRE (sampler.getNumSounds() == 1);
    // Holding a reference keeps the sound alive, so its address can't be given to a new sound and
    // the comparison below really means the same object.
    const juce::SynthesiserSound::Ptr sound = sampler.getSound (0);
    const auto memory = sampler.getMemoryUsage();

    plugin->prepareToPlay (44100.0, 512);
    std::atomic<bool> isPlaying { true };
    std::atomic<int> numBlocks { 0 };

    auto host = std::async (std::launch::async, [&]
    {
        juce::AudioBuffer<float> audio (2, 512);

        for (juce::MidiBuffer midi; isPlaying; juce::Thread::sleep (1), ++numBlocks)
            plugin->processBlock (audio, midi);
    });

    // Makes sure that the host thread is processing before the first compilation starts.
    REQUIRE (waitUntil ([&] { return numBlocks > 2; }));

    for (int i = 0; i < 5; ++i)
    {
        auto isDone = false;
        // The flag is set only by a result without an error, so a failed compilation also ends in
        // a failed check.
        findScript (*plugin).compileScript ([&] (const JavascriptProcessor::SnippetResult& result) { isDone = result.result.wasOk(); });
        CHECK (waitUntil ([&] { return isDone; }));
        // The end of the compilation isn't enough: preloading may still be going on and the
        // script's settings may still be on their way, so the checks below wait for both.
        CHECK (waitUntil ([&] { return ! plugin->getSampleManager().isPreloading() && sampler.getAttribute (ModulatorSampler::VoiceAmount) == 7.0f; }));
        // The additional parentheses give doctest a plain bool instead of two pointers that it
        // would have to print.
        CHECK ((sampler.getSound (0) == sound));
        CHECK (sampler.getMatrix().getConnection (1) == -1);
        CHECK (sampler.getAttribute (ModulatorSampler::PreloadSize) == 16384.0f);
        CHECK (sampler.getMemoryUsage() == memory);
    }

    // The thread has to end before the plugin goes, as it uses it by reference. get() waits for
    // that and passes on an exception from the thread.
    isPlaying = false;
    host.get();
}

TEST_CASE ("What somebody has drawn can be undone after a compilation")
{
    const auto plugin = createInstrument ("Content.makeFrontInterface (600, 400); const var t = Content.addTable ('T', 0, 0); const var k = Content.addKnob ('K', 0, 0); const var s = Content.addSliderPack ('S', 0, 0);");
    // Controls are looked up again for each use, because a compilation may replace the objects.
    // The indices follow the script: table 0, knob 1, slider pack 2.
    const auto find = [&] (int index) { return findScript (*plugin).getScriptingContent()->getComponent (index); };
    const auto getPoints = [&] { return dynamic_cast<ScriptingApi::ScriptTable&> (*find (0)).getTable()->getGraphPoints().size(); };
    const auto getPack = [&] { return dynamic_cast<ScriptingApi::ScriptSliderPack&> (*find (2)).getSliderPackData(); };
    auto& undo = plugin->getControlUndoManager();

    const juce::MessageManagerLock lock;
    find (1)->setValueWithUndo (0.75);
    pumpMessages (50);

    // Separates the slider pack from the knob. The three changes need a transaction each, or one
    // undo would take back more than one of them.
    undo.beginNewTransaction();
    const auto before = getPack()->getValues();
    getPack()->edit (3, 0.25f);
    // The step gets the values from before the edit, since those are what an undo has to bring
    // back.
    getPack()->addUndoStep (before);

    TableEditor editor (&undo, dynamic_cast<ScriptingApi::ScriptTable&> (*find (0)).getTable().get());
    editor.setSize (100, 50);
    undo.beginNewTransaction();
    OffscreenWindow window (editor);
    // The click in the middle of the editor adds one point to the two of a new table.
    window.click (editor, { 50.0f, 10.0f });
    REQUIRE (getPoints() == 3);

    findScript (*plugin).compileScript();
    pumpMessages (50);
    CHECK (getPoints() == 3);
    CHECK (static_cast<double> (find (1)->getValue()) == 0.75);
    // The undo steps from before the compilation have to work on what the controls show now. They
    // go backwards: first the point, with the slider still at 0.25, then the slider pack, then the
    // knob, which returns from 0.75 to 0.
    undo.undo();
    CHECK (getPoints() == 2);
    CHECK (getPack()->getValue (3) == 0.25f);
    undo.undo();
    CHECK (getPack()->getValues() == before);
    undo.undo();
    CHECK (static_cast<double> (find (1)->getValue()) == 0.0);
}

TEST_CASE ("A connection from a parameter of a whole graph goes with its line")
{
    const juce::String start ("const var graph = Engine.createDspNetwork ('dsp'); const var gain = graph.create ('core.gain', 'gain'); gain.setParent (graph, -1);"),
                       connection ("gain.getParameterReference (0).addConnectionFrom ({ 'ID': 'dsp', 'ParameterId': 'Macro' });");
    const auto plugin = createInstrument (start);
    auto& graph = dynamic_cast<scriptnode::DspNetwork&> (*findScript (*plugin).getActiveNetwork());
    // The parameter is added from outside and isn't in any of the scripts. It has to outlast the
    // compilations, as the check below looks it up each time, while the connection to it comes and
    // goes with the script.
    scriptnode::GraphActions::addMacroParameter (*graph.getRootNode()->asContainer(), "Macro");

    // Writing the connection twice still has to give one, and the text without it has to give
    // none.
    for (const auto& [script, number] : { std::pair (start + connection, 1), std::pair (start + connection + connection, 1), std::pair (start, 0) })
    {
        findScript (*plugin).getSnippet (0)->setText (script, true);
        findScript (*plugin).compileScript();
        CHECK (findScript (*plugin).getLastResult().getErrorMessage() == "");
        // The first child of the parameter's tree holds its connections, so the number of its
        // children is the number of connections.
        CHECK (graph.findParameter ("dsp", "Macro")->getValueTree().getChild (0).getNumChildren() == number);
    }
}

TEST_CASE ("A macro that a script has turned returns with the next compilation, unless somebody has turned it since")
{
    const auto plugin = createInstrument ({});
    auto& script = findScript (*plugin);
    auto& macros = *plugin->getMainSynthChain();

    // A negative first number stands for nobody turning the macro: it goes from 64 back to 0 when
    // the line is deleted. In the second pass somebody turns it to 32, and that value stays.
    for (const auto& [turned, expected] : { std::pair (-1.0f, 0.0f), std::pair (32.0f, 32.0f) })
    {
        script.getSnippet (0)->setText ("Synth.setMacroControl (2, 64);", true);
        script.compileScript();
        // The script counts macros from 1 and these methods count from 0, so number 2 there is
        // index 1 here.
        CHECK (macros.getMacroControlData (1)->getCurrentValue() == 64.0f);

        if (turned >= 0.0f)
            macros.setMacroControl (1, turned, juce::sendNotification);

        script.getSnippet (0)->setText ({}, true);
        script.compileScript();
        CHECK (macros.getMacroControlData (1)->getCurrentValue() == expected);
    }
}

TEST_CASE ("An open window follows the size of its interface when the script is compiled, and keeps it when that has a mistake")
{
    const auto plugin = createInstrument ("Content.makeFrontInterface (600, 400);");
    const juce::MessageManagerLock lock;
    FrontendProcessorEditor editor (*plugin);

    // The expected size is that of the interface times the scale: 400 x 200 at 1.5 gives 600 x
    // 300. The step with the mistake expects the size of the step before it.
    const std::tuple<const char*, float, juce::Point<int>> steps[] =
    {
        { "Content.makeFrontInterface (700, 500);", 1.0f, { 700, 500 } },
        { "Content.makeFrontInterface (700, 500); nothing();", 1.0f, { 700, 500 } },
        { "Content.makeFrontInterface (400, 200);", 1.5f, { 600, 300 } },
        { "Content.makeFrontInterface (600, 400);", 1.5f, { 900, 600 } }
    };

    for (const auto& [script, scale, size] : steps)
    {
        plugin->setScaleFactor (scale);
        findScript (*plugin).getSnippet (0)->setText (script, true);
        findScript (*plugin).compileScript();
        pumpMessages (50);
        CHECK (waitUntil ([&, expected = size] { return juce::Point (editor.getWidth(), editor.getHeight()) == expected; }));
        // The content keeps the size that the script has asked for and only the window is scaled:
        // a window 900 wide at 1.5 has a tile 600 wide.
        CHECK (editor.getRootFloatingTile().getWidth() == juce::roundToInt (static_cast<float> (size.x) / scale));
    }
}
