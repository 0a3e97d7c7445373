#pragma once

#include "studio/workbench/EditedInstrument.h"
#include "ui/tiles/FloatingTile.h"

namespace orva
{

/** Lists the loaded entries of the instrument's pools, a tab for each kind, below the bar of its expansions. All modules share them. A double click
    writes the name of an entry where the caret was in the module's code. */
class PoolsView : public juce::Component
{
public:
    PoolsView (EditedInstrument&, JavascriptProcessor&);
    ~PoolsView() override;

    void resized() override     { tile.setBounds (getLocalBounds()); }

private:
    EditedInstrument& instrument;
    juce::CodeEditorComponent code;     // nobody sees it
    FloatingTile tile;
};

} // namespace orva
