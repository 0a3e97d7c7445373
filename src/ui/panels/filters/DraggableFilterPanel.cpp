/*
 * Builds a draggable filter curve for the connected CurveEq. The constructor sets default panel
 * colours, and buildConnectedContent() later copies the current ones to the overlay, its graph and
 * its spectrum.
 */
#include "ui/panels/filters/DraggableFilterPanel.h"

#include "ui/panels/filters/FilterDragOverlay.h"

namespace orva
{

DraggableFilterPanel::DraggableFilterPanel (FloatingTile* parent) : PanelWithProcessorConnection (parent)
{
    setDefaultPanelColour (PanelColourId::bgColour, juce::Colour());
    setDefaultPanelColour (PanelColourId::textColour, juce::Colours::white);
    setDefaultPanelColour (PanelColourId::itemColour1, juce::Colour (0x7fffffff));
    setDefaultPanelColour (PanelColourId::itemColour2, juce::Colour (0x33000000));
}

std::unique_ptr<juce::Component> DraggableFilterPanel::buildConnectedContent (int)
{
    auto* eq = getConnectedModule<CurveEq>();

    // Without a CurveEq there is no content, and the reference below would have nothing to refer
    // to.
    if (eq == nullptr)
        return nullptr;

    auto overlay = std::make_unique<FilterDragOverlay> (*eq);
    const auto background = findPanelColour (PanelColourId::bgColour);

    overlay->setColour (FilterDragOverlay::backgroundColourId, background);
    overlay->setColour (FilterDragOverlay::handleColourId, findPanelColour (PanelColourId::textColour));
    // Here itemColour1 is the fill and itemColour2 the line, the reverse of FilterDisplayPanel.
    overlay->getGraph().setColour (FilterGraph::fillColourId, findPanelColour (PanelColourId::itemColour1));
    overlay->getGraph().setColour (FilterGraph::lineColourId, findPanelColour (PanelColourId::itemColour2));
    overlay->getSpectrum().setColour (FFTDisplay::fillColour, findPanelColour (PanelColourId::itemColour3));
    // An opaque JUCE component must cover its whole area, so the transparent default background
    // gives false here.
    overlay->setOpaque (background.isOpaque());
    overlay->setFont (getFont());
    return overlay;
}

} // namespace orva
