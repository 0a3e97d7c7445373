#pragma once

#include "scripting/content/components/ScriptFloatingTile.h"
#include "ui/wrappers/ScriptCreatedComponentWrapper.h"

namespace orva
{

class FloatingTile;

/** Shows a panel of the tiled layout inside a scripted interface. */
class FloatingTileWrapper : public ScriptCreatedComponentWrapper
{
public:
    FloatingTileWrapper (ScriptContentComponent&, ScriptingApi::ScriptFloatingTile&, int index);
    ~FloatingTileWrapper() override;

    void updateComponent (int propertyIndex, const juce::var& newValue) override;
    void updateValue (const juce::var&) override;

private:
    void loadContent();
    void reloadContent();
    void updateColours() override               { reloadContent(); }

    ScriptingApi::ScriptFloatingTile& control;
    FloatingTile& tile;
};

} // namespace orva
