#include <doctest/doctest.h>
#include "studio/workbench/PresetXml.h"
#include "studio/workbench/Workbench.h"
#include "tests/plugin/TestInstrument.h"
#include "tests/support/OffscreenWindow.h"
#include "tests/support/TestHome.h"

using namespace orva;
using namespace orva::test;

static const auto presetText = R"(<?xml version="1.0"?>
<!-- <Processor ID="Sound"/> isn't meant -->
<Processor Type="SynthChain" ID="Root">
  <ChildProcessors>
    <Processor Type="ScriptFX" ID="Sound" Note="a > b, Script='x'"
               Script="old" />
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
        .replace (R"(Script="old" />)", R"(Script="if (a &lt; &quot;b&quot;)&#10;&#9;c();" >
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
