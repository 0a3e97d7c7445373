#pragma once

#include "tests/support/OffscreenWindow.h"
#include "tests/ui/WidgetTestInstance.h"
#include "ui/tiles/FloatingTile.h"

namespace orva::test
{

/** One panel in a root tile, shown without a display:

        PanelFixture<MidiKeyboardPanel> f ({ 400, 72 }, R"({"Type": "Keyboard", "LowKey": 24})");
        f.window.click (f.panel(), { 10.0f, 60.0f });
*/
template <class Panel, class Instance = WidgetTestInstance>
struct PanelFixture
{
    PanelFixture (juce::Point<int> size, const juce::String& json)
    {
        tile.setSize (size.x, size.y);
        load (json);
        window.setSize (size.x, size.y);
    }

    void load (const juce::String& json)    { tile.setContent (juce::JSON::fromString (json)); }
    Panel& panel()                          { return dynamic_cast<Panel&> (*tile.getContent()); }

    Instance instance;
    FloatingTile tile { &instance, nullptr };
    OffscreenWindow window { tile };
};

} // namespace orva::test
