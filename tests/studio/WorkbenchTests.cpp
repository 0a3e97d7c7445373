#include <doctest/doctest.h>
#include "core/tree/ProcessorIterator.h"
#include "studio/workbench/PresetXml.h"
#include "studio/workbench/Workbench.h"
#include "tests/plugin/TestInstrument.h"
#include "tests/support/OffscreenWindow.h"
#include "studio/graph/GraphView.h"
#include "studio/graph/KeyboardPopup.h"
#include "tests/support/Messages.h"
#include "tests/support/TestHome.h"

using namespace orva;
using namespace orva::test;

static const auto presetText = R"(<?xml version="1.0"?>
<!-- <Processor ID="Sound"/> isn't meant -->
<Processor Type="SynthChain" ID="Root">
  <ChildProcessors>
    <Processor Type="ScriptFX" ID="Sound" Note="a > b, Script='x'"
               Script = "old" />
    <Processor Type="ScriptFX" ID="A &amp; B">
      <ChildProcessors><Processor Type="ScriptFX" ID="Inner"><Networks/></Processor></ChildProcessors>
    </Processor>
    <Processor ID="Twice"/><Processor ID="Twice"/>
  </ChildProcessors>
</Processor>
)";

TEST_CASE ("preset.xml: a change of one module leaves all other lines as they are")
{
    PresetXml preset (presetText);
    const juce::ValueTree networks ("Networks", {}, { { "Network", { { "ID", "dsp" } } } });

    CHECK (preset.setScript ("Sound", "if (a < \"b\")\n\tc();").wasOk());
    CHECK (preset.setNetworks ("Sound", networks).wasOk());
    CHECK (preset.setScript ("A & B", "new").wasOk());
    CHECK (preset.setNetworks ("A & B", networks).wasOk());
    CHECK (preset.setNetworks ("Inner", networks).wasOk());
    CHECK (preset.setNetworks ("Inner", {}).wasOk());

    for (auto* wrong : { "Twice", "Nobody" })
        CHECK (preset.setScript (wrong, "x").failed());

    auto expected = juce::String (presetText)
        .replace (R"(Script = "old" />)", R"(Script="if (a &lt; &quot;b&quot;)&#10;&#9;c();" >
      <Networks>
        <Network ID="dsp"/>
      </Networks>
    </Processor>)")
        .replace (R"(ID="A &amp; B">)", R"(ID="A &amp; B" Script="new">
      <Networks>
        <Network ID="dsp"/>
      </Networks>)")
        .replace ("<Networks/></Processor></Ch", "</Processor></Ch");

    CHECK (preset.toString() == expected);
    CHECK (PresetXml ("<Processor ID=\"Sound\"><Open>").setScript ("Sound", "x").failed());
}

TEST_CASE ("workbench: what was edited is compiled, and only that is saved")
{
    const auto folder = testHome().getChildFile ("instrument");
    const auto file = folder.getChildFile ("scripts/Sound.js"), preset = folder.getChildFile ("preset.xml");
    const juce::String script = "include (\"Sound.js\"); Globals.result = twice (3);";

    const auto instance = createTestInstrument (script);
    const auto write = [] (const juce::File& f, const juce::String& text) { f.create(); f.replaceWithText (text, false, false, nullptr); };
    write (file, "inline function twice (x) { return 2 * x; }\n");
    write (preset, "<!-- mine -->\n<Processor ID=\"Interface\" Script=\"\"/>\n");

    EditedInstrument instrument (*instance, folder);
    Workbench workbench (instrument);
    OffscreenWindow window (workbench);
    auto* module = workbench.getModule();
    REQUIRE (module != nullptr);

    const auto compile = [&]
    {
        auto done = false;
        instrument.compile (*module, [&] (const auto& result) { done = true; INFO (result.result.getErrorMessage()); CHECK (result.result.wasOk()); });

        for (int i = 0; i < 500 && ! done; ++i)
            juce::MessageManager::getInstance()->runDispatchLoopUntil (10);

        REQUIRE (done);
        return static_cast<int> (instance->getGlobalVariables().getProperty ("result"));
    };

    CHECK (compile() == 6);
    CHECK_FALSE (instrument.hasChanges());

    instrument.getIncludedFiles()[0].second->replaceAllContent ("inline function twice (x) { return 20 * x; }\n");
    CHECK (compile() == 60);
    CHECK (instrument.hasChanges());

    CHECK (instrument.save().wasOk());
    CHECK_FALSE (instrument.hasChanges());
    CHECK (file.loadFileAsString() == "inline function twice (x) { return 20 * x; }\n");
    CHECK (preset.loadFileAsString() == "<!-- mine -->\n<Processor ID=\"Interface\" Script=\"\"/>\n");

    module->getSnippet (0)->replaceAllContent ("Globals.result = 5;\n");
    workbench.grabKeyboardFocus();
    window.pressKey (juce::KeyPress ('s', juce::ModifierKeys::ctrlModifier, 0));
    CHECK_FALSE (instrument.hasChanges());
    CHECK (preset.loadFileAsString().startsWith ("<!-- mine -->\n<Processor ID=\"Interface\" Script=\"Globals.result = 5;"));

    // An editor of the maker's own
    write (file, "inline function twice (x) { return 1; }\n");
    module->getSnippet (0)->replaceAllContent (script);
    CHECK (compile() == 1);
}

//==============================================================================
/** A sine wave through an effect whose script makes an empty graph. */
static const auto effectPreset = R"(<Processor Type="SynthChain" ID="Root" Gain="1.0" VoiceLimit="64.0" KillFadeTime="20.0">
  <ChildProcessors>
    <Processor Type="MidiProcessorChain" ID="Midi Processor"/>
    <Processor Type="ModulatorChain" ID="GainModulation" Intensity="1.0"/>
    <Processor Type="ModulatorChain" ID="PitchModulation" Intensity="1.0"/>
    <Processor Type="EffectChain" ID="FX">
      <ChildProcessors>
        <!-- The filter -->
        <Processor Type="ScriptFX" ID="Filter" Script="const var graph = Engine.createDspNetwork (&quot;dsp&quot;);&#10;function prepareToPlay(sampleRate, blockSize)&#10;{&#10;&#9;&#10;}&#10; function processBlock(channels)&#10;{&#10;&#9;&#10;}&#10; function onControl(number, value)&#10;{&#10;&#9;&#10;}&#10; "/>
      </ChildProcessors>
    </Processor>
    <Processor Type="SineSynth" ID="Sine" Gain="1.0" VoiceLimit="64.0" KillFadeTime="20.0"/>
  </ChildProcessors>
</Processor>
)";

static std::unique_ptr<FrontendProcessor> openInstrument (const juce::File& folder)
{
    const auto noPool = [] { return std::make_unique<juce::MemoryInputStream> ("", 0, false); };
    const juce::MessageManagerLock lock;
    auto instrument = std::make_unique<FrontendProcessor> (juce::ValueTree::fromXml (folder.getChildFile ("preset.xml").loadFileAsString()),
                                                           noPool(), noPool(), noPool(), noPool(), nullptr);
    instrument->prepareToPlay (44100.0, 512);
    instrument->editorOpened();
    return instrument;
}

/** The loudest sample of a note. */
static float playNote (FrontendProcessor& instrument)
{
    juce::AudioBuffer<float> sound (instrument.getTotalNumOutputChannels(), 512);
    juce::MidiBuffer midi;
    midi.addEvent (juce::MidiMessage::noteOn (1, 60, 1.0f), 0);
    auto level = 0.0f;

    for (int block = 0; block < 60; ++block)
    {
        instrument.processBlock (sound, midi);
        midi.clear();

        // The graph fades what it changes
        if (block > 20)
            level = juce::jmax (level, sound.getMagnitude (0, 512));
    }

    midi.addEvent (juce::MidiMessage::allNotesOff (1), 0);
    instrument.processBlock (sound, midi);
    return level;
}

TEST_CASE ("workbench: a graph is built, heard, wrapped, taken apart, saved and opened again")
{
    createTestInstrument();     // registers the modules
    const auto folder = testHome().getChildFile ("instrument");
    const auto preset = folder.getChildFile ("preset.xml");
    preset.create();
    preset.replaceWithText (effectPreset, false, false, nullptr);
    juce::String nodes;

    {
        const auto instance = openInstrument (folder);
        EditedInstrument instrument (*instance, folder);
        Workbench workbench (instrument);
        OffscreenWindow window (workbench);
        workbench.showView ("Graph");
        pumpMessages (50);
        CHECK (playNote (*instance) > 0.1f);

        const auto findView = [] (juce::Component& c, auto& self) -> GraphView*
        {
            if (auto* view = dynamic_cast<GraphView*> (&c))
                return view;

            for (auto* child : c.getChildren())
                if (auto* view = self (*child, self))
                    return view;

            return nullptr;
        };

        auto* view = findView (workbench, findView);
        REQUIRE (view != nullptr);
        REQUIRE (view->getEditor() != nullptr);
        auto& editor = *view->getEditor();
        auto& network = editor.getGraph().getNetwork();

        window.click (*editor.getGraph().getRootComponent(), { 20.0f, 40.0f });
        auto* popup = dynamic_cast<scriptnode::KeyboardPopup*> (editor.getModalComponent());
        REQUIRE (popup != nullptr);

        for (auto letter : std::string ("gain"))
            window.pressKey ({ letter, 0, static_cast<juce::juce_wchar> (letter) });

        window.pressKey (juce::KeyPress (juce::KeyPress::returnKey));
        pumpMessages (100);
        const auto gain = network.getNodeWithId ("gain");
        REQUIRE (gain != nullptr);

        // To the left end
        auto* knob = editor.getGraph().findComponent (*gain)->getChildComponent (1);
        window.drag (*knob, { 50.0f, 20.0f }, { -900.0f, 20.0f });
        pumpMessages (100);
        CHECK (playNote (*instance) < 0.01f);

        auto* gainView = editor.getGraph().findComponent (*gain);
        gainView->handleContextMenuResult (scriptnode::NodeComponent::WrapIntoChain);
        pumpMessages (100);
        const auto wrap = network.getNodeWithId ("wrapgain1");
        REQUIRE (wrap != nullptr);
        CHECK (gain->getParentNode() == wrap.get());

        // Out of the container, which is then deleted
        auto& title = *editor.getGraph().findComponent (*gain)->getChildComponent (0);
        const auto start = window.getLocalPoint (&title, juce::Point<float> (60.0f, 12.0f));
        const auto end = window.getLocalPoint (editor.getGraph().getRootComponent(), juce::Point<float> (20.0f, 30.0f));
        window.moveMouse (window, start);

        for (auto position : { start, start.translated (0.0f, 40.0f), end })
            window.moveMouse (window, position, juce::ModifierKeys::leftButtonModifier);

        window.moveMouse (window, end);
        pumpMessages (100);
        CHECK (gain->getParentNode() == network.getRootNode());

        auto* wrapView = editor.getGraph().findComponent (*wrap);
        REQUIRE (wrapView != nullptr);
        window.click (*wrapView, { static_cast<float> (wrapView->getWidth() - 12), 12.0f });
        pumpMessages (100);
        CHECK_FALSE (network.isInGraph (*wrap));

        CHECK (instrument.hasChanges());
        workbench.save();
        CHECK_FALSE (instrument.hasChanges());
        nodes = network.copyTree().toXmlString();
        instance->editorClosed();
    }

    CHECK (preset.loadFileAsString().startsWith (juce::String (effectPreset).upToFirstOccurrenceOf ("/>\n      </Child", false, false)));

    const auto instance = openInstrument (folder);
    auto* module = findFirstProcessorOfType<JavascriptProcessor> (instance.get());
    REQUIRE (module != nullptr);
    REQUIRE (module->findNetwork ("dsp") != nullptr);
    CHECK (module->findNetwork ("dsp")->copyTree().toXmlString() == nodes);
    CHECK (playNote (*instance) < 0.01f);
    instance->editorClosed();
}
