/*
 * Opens or closes a tile popup with each press; the safe pointer turns null when the popup is
 * deleted elsewhere, so the next press opens it again.
 */
#include "ui/widgets/TilePopup.h"

namespace orva
{

void TilePopupOpener::toggle (juce::Component& control)
{
    auto* host = control.findParentComponentOfClass<TilePopupHost>();

    if (! data.isObject() || host == nullptr || host->isInsideTilePopup())
        return;

    if (currentPopup != nullptr)
    {
        currentPopup = nullptr;
        host->closeTilePopup();
    }
    else
    {
        currentPopup = host->openTilePopup (data, control, bounds);
    }
}

} // namespace orva
