#include "base/interface/PanelTypes.h"
#include "ui/panels/interface/InterfaceContentPanel.h"
#include "ui/panels/keyboards/MidiKeyboardPanel.h"
#include "ui/panels/misc/TooltipPanel.h"
#include "ui/tiles/EmptyComponent.h"
#include "ui/tiles/PanelFactory.h"
#include "ui/tiles/ResizableFloatingTileContainer.h"
#include "ui/tiles/SpacerPanel.h"
#include "ui/tiles/VisibilityToggleBar.h"

namespace orva
{

namespace
{
    template <class Panel>
    std::unique_ptr<FloatingTileContent> createPanel (FloatingTile* parent)
    {
        return std::make_unique<Panel> (parent);
    }

    struct PanelCreator
    {
        const char* id;
        PanelFactory::Creator creator;
    };

    constexpr PanelCreator creators[]
    {
        { "Spacer",                 createPanel<SpacerPanel> },
        { "VisibilityToggleBar",    createPanel<VisibilityToggleBar> },
        { "HorizontalTile",         createPanel<HorizontalTile> },
        { "VerticalTile",           createPanel<VerticalTile> },
        { "Empty",                  createPanel<EmptyComponent> },
        { "Keyboard",               createPanel<MidiKeyboardPanel> },
        { "TooltipPanel",           createPanel<TooltipPanel> },
        { "InterfacePanel",         createPanel<InterfaceContentPanel> }
    };
}

PanelFactory::Creator findPanelCreator (const juce::Identifier& type)
{
    for (const auto& entry : creators)
        if (type == juce::StringRef (entry.id))
            return entry.creator;

    return nullptr;
}

} // namespace orva
