#include "ui/tiles/PanelFactory.h"

#include "base/interface/PanelTypes.h"
#include "ui/tiles/PlaceholderPanel.h"
#include "ui/tiles/TileIcons.h"

namespace orva
{

static const PanelType* findPanelType (const juce::Identifier& id)
{
    for (const auto& type : panelTypes)
        if (id == juce::StringRef (type.id))
            return &type;

    return nullptr;
}

std::unique_ptr<FloatingTileContent> PanelFactory::createFromId (const juce::Identifier& id, FloatingTile* parent)
{
    const auto* type = findPanelType (id);

    if (type == nullptr)
        type = panelTypes;

    if (const auto create = findPanelCreator (type->id))
        return create (parent);

    return std::make_unique<PlaceholderPanel> (parent, type->id);
}

int PanelFactory::getOptionForType (const juce::Identifier& id)
{
    const auto* type = findPanelType (id);
    return type != nullptr ? type->option : 0;
}

juce::Path PanelFactory::getPath (int option)
{
    return TileIcons::createForOption (option);
}

std::unique_ptr<juce::DrawablePath> PanelFactory::createPathDrawable (int option)
{
    const auto path = getPath (option);

    if (path.isEmpty())
        return nullptr;

    auto drawable = std::make_unique<juce::DrawablePath>();
    drawable->setPath (path);
    return drawable;
}

} // namespace orva
