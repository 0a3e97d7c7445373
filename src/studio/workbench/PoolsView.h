#pragma once

#include "studio/workbench/EditedInstrument.h"
#include "ui/tiles/FloatingTile.h"

namespace orva
{

/** Lists the loaded entries of the instrument's pools, a tab for each kind, below the bar of its expansions. All modules share them. */
class PoolsView : public juce::Component
{
public:
    PoolsView (EditedInstrument&, JavascriptProcessor&);

    void resized() override     { tile.setBounds (getLocalBounds()); }

private:
    FloatingTile tile;
};

} // namespace orva
