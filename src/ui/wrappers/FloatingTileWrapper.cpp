#include "ui/wrappers/FloatingTileWrapper.h"

#include "ui/wrappers/ScriptContentComponent.h"

namespace orva
{

using namespace ScriptingApi;

FloatingTileWrapper::FloatingTileWrapper (ScriptContentComponent& content, ScriptFloatingTile& t, int i)
    : ScriptCreatedComponentWrapper (content, t, i), control (t), tile (makeComponent<FloatingTile> (content.getMainController(), nullptr))
{
    tile.setIsPartOfInterface();
    loadContent();
}

FloatingTileWrapper::~FloatingTileWrapper()
{
    control.setArrangement (tile.getArrangement());
}

void FloatingTileWrapper::loadContent()
{
    tile.setContent (control.getContentData());
    tile.restoreArrangement (control.getArrangement());
}

void FloatingTileWrapper::reloadContent()
{
    control.setArrangement (tile.getArrangement());
    loadContent();
}

void FloatingTileWrapper::updateComponent (int propertyIndex, const juce::var& newValue)
{
    using Index = ScriptFloatingTile::Index;

    switch (propertyIndex)
    {
        case Index::itemColour3:
        case Index::font:
        case Index::fontSize:               return reloadContent();
        case Index::contentType:
        case Index::data:                   return loadContent();
        default:                            return;
    }
}

void FloatingTileWrapper::updateValue (const juce::var&)
{
    if (getProperty (ScriptFloatingTile::Index::updateAfterInit))
        reloadContent();
}

} // namespace orva
