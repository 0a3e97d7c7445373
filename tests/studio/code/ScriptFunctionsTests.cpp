#include <doctest/doctest.h>
#include "scripting/engine/api/ApiClass.h"
#include "studio/code/CompletionList.h"
#include "studio/code/ScriptModuleHolder.h"
#include "studio/workbench/Workbench.h"
#include "tests/plugin/TestInstrument.h"
#include "tests/support/TestHome.h"

using namespace orva;
using namespace orva::test;

/** An object of each kind that needs no files. */
static constexpr auto values = R"(
const var knob = Content.addKnob("knob", 0, 0);
const var button = Content.addButton("button", 0, 0);
const var label = Content.addLabel("label", 0, 0);
const var menu = Content.addComboBox("menu", 0, 0);
const var panel = Content.addPanel("panel", 0, 0);
const var picture = Content.addImage("picture", 0, 0);
const var table = Content.addTable("table", 0, 0);
const var pack = Content.addSliderPack("pack", 0, 0);
const var viewport = Content.addViewport("viewport", 0, 0);
const var waveform = Content.addAudioWaveform("waveform", 0, 0);
const var tile = Content.addFloatingTile("tile", 0, 0);
const var path = Content.createPath();
const var text = "text";
const var list = [1, 2];
const var midiList = Engine.createMidiList();
const var holder = Engine.createMessageHolder();
const var timer = Engine.createTimerObject();
const var expansions = Engine.createExpansionHandler();
const var look = Engine.createGlobalScriptLookAndFeel();
const var packData = Engine.createSliderPackData();
const var tableData = Engine.createAndRegisterTableData(0);
const var audioFile = Engine.createAndRegisterAudioFile(0);
const var network = Engine.createDspNetwork("graph");
const var node = network.create("core.gain", "gain");
const var parameter = node.getParameterReference(0);
const var folder = FileSystem.getFolder(FileSystem.UserHome);
const var synth = Synth.getChildSynth("First");
const var matrix = synth.getRoutingMatrix();
const var modulator = synth.addModulator(1, "LFO", "lfo");
const var effect = Synth.addEffect("SimpleGain", "gain", -1);
const var slot = Synth.addEffect("SlotFX", "slot", -1);
const var slotEffect = Synth.getSlotFX("slot");
const var velocity = synth.addModulator(1, "Velocity", "velocity");
const var curve = Synth.getTableProcessor("velocity");
namespace Inner { const var knobs = [knob]; }
const var library = Libraries.load("core", "");
const var gain = library.createModule("gain");
)";

TEST_CASE ("script functions: completion explains every function that scripts can call, and no other")
{
    const auto instance = createTestInstrument (values);
    const juce::MessageManagerLock lock;
    EditedInstrument instrument (*instance, testHome().getChildFile ("instrument"));
    Workbench workbench (instrument);
    ScriptModuleHolder holder (instrument, *workbench.getModule(), [] (const auto&) {});
    const auto tree = holder.buildApiTree();

    juce::StringArray names { "Engine", "Synth", "Message", "Content", "Console", "Math", "JSON", "Buffer", "Libraries", "Colours", "FileSystem", "Server", "Sampler", "g", "Inner.knobs[0]" };

    for (const auto& line : juce::StringArray::fromLines (values))
        if (line.startsWith ("const var"))
            names.add (line.fromFirstOccurrenceOf ("const var ", false, false).upToFirstOccurrenceOf (" ", false, false));

    for (const auto& name : names)
    {
        CAPTURE (name);
        juce::StringArray described, constants, functions;
        CompletionList completion;
        completion.rebuild (&holder, name + ".");

        for (int i = 0; i < completion.getNumRows(); ++i)
        {
            const auto& row = *completion.getRow (i);

            if (! row.name.endsWithChar (')') && ! row.name.endsWith ("});\n"))
            {
                constants.add (row.codeToInsert);
                continue;
            }

            described.add (row.name.substring (name.length() + 1).upToFirstOccurrenceOf ("(", false, false));

            // The list explains in two lines
            juce::TextLayout layout;
            layout.createLayout (row.description, 413.0f);
            INFO (row.name);
            CHECK (layout.getNumLines() <= 2);
        }

        holder.readProvider ([&] (ApiProviderBase& provider)
        {
            auto* object = provider.getDebugObject (name);
            REQUIRE (object != nullptr);

            juce::Array<juce::Identifier> ids;
            object->getAllFunctionNames (ids);

            for (const auto& id : ids)
                functions.addIfNotAlreadyThere (id.toString());

            const auto* api = dynamic_cast<ApiClass*> (object);

            for (const auto& function : tree.getChildWithName (object->getObjectName()))
            {
                INFO (function["name"].toString());
                const auto arguments = function["arguments"].toString().removeCharacters ("()");
                const auto slot = api != nullptr ? api->findSlot (function["name"].toString()) : ApiClass::Slot();

                if (slot.exists())
                    CHECK (slot.numArguments == juce::StringArray::fromTokens (arguments, ",", "").size());
            }
        });

        if (name == "effect")
            CHECK (constants.contains ("effect.Gain"));

        described.sort (false);
        functions.sort (false);
        CHECK (described.size() > 0);

        if (name != "g")
            CHECK (described.joinIntoString (" ") == functions.joinIntoString (" "));
    }

    // The numbers of an attribute may have a meaning
    CompletionList completion;
    completion.rebuild (&holder, "modulator.WaveForm");
    REQUIRE (completion.getNumRows() == 1);
    CHECK (completion.getRow (0)->description.getText().startsWith ("1 = sine, 2 = triangle"));
}
