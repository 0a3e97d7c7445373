#include "studio/workbench/PoolsView.h"

#include "core/controller/CodeHandler.h"

namespace orva
{

static constexpr auto poolsLayout = R"({"Type": "HorizontalTile", "Dynamic": false, "Content": [
    {"Type": "ExpansionEditBar"},
    {"Type": "Tabs", "Dynamic": false, "CurrentTab": 0, "LayoutData": {"Folded": -1}, "Content": [
        {"Type": "SampleMapPool", "Title": "Sample Maps"},
        {"Type": "AudioFilePool", "Title": "Audio Files"},
        {"Type": "MidiFilePool", "Title": "MIDI Files"},
        {"Type": "ImagePool", "Title": "Images"}]}]})";

/** The text that was shown last. */
static juce::CodeDocument& findText (EditedInstrument& instrument, JavascriptProcessor& module)
{
    for (const auto& [name, document] : instrument.getIncludedFiles())
        if (name == instrument.modulePlaces[module.getTaskProcessor()->getId()].text)
            return *document;

    return instrument.getScript (module);
}

PoolsView::PoolsView (EditedInstrument& i, JavascriptProcessor& module)
    : instrument (i), code (findText (i, module), nullptr), tile (&i.getMainController(), nullptr, juce::JSON::fromString (poolsLayout))
{
    addAndMakeVisible (tile);
    code.moveCaretTo ({ code.getDocument(), instrument.textPlaces[&code.getDocument()].caret }, false);
    instrument.getMainController().getCodeHandler().lastActiveEditor = &code;
}

PoolsView::~PoolsView()
{
    instrument.textPlaces[&code.getDocument()].caret = code.getCaretPosition();
}

} // namespace orva
