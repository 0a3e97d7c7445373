#include "studio/workbench/PoolsView.h"

namespace orva
{

static constexpr auto poolsLayout = R"({"Type": "HorizontalTile", "Dynamic": false, "Content": [
    {"Type": "ExpansionEditBar"},
    {"Type": "Tabs", "Dynamic": false, "CurrentTab": 0, "LayoutData": {"Folded": -1}, "Content": [
        {"Type": "SampleMapPool", "Title": "Sample Maps"},
        {"Type": "AudioFilePool", "Title": "Audio Files"},
        {"Type": "MidiFilePool", "Title": "MIDI Files"},
        {"Type": "ImagePool", "Title": "Images"}]}]})";

PoolsView::PoolsView (EditedInstrument& instrument, JavascriptProcessor&)
    : tile (&instrument.getMainController(), nullptr, juce::JSON::fromString (poolsLayout))
{
    addAndMakeVisible (tile);
}

} // namespace orva
