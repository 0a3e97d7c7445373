/*
 * Shows the curve of the connected filter or equaliser without letting the user edit it.
 * buildConnectedContent() makes the graph and starts a timer, whose callback reads the module
 * again and passes fresh filters to the graph.
 */
#include "ui/panels/filters/FilterDisplayPanel.h"

#include "core/effects/FilterEffect.h"
#include "ui/panels/filters/FilterDragOverlay.h"

namespace orva
{

FilterDisplayPanel::FilterDisplayPanel (FloatingTile* parent) : PanelWithProcessorConnection (parent)
{
    setDefaultPanelColour (PanelColourId::bgColour, juce::Colour (0xff333333));
    setDefaultPanelColour (PanelColourId::textColour, juce::Colours::white);
    setDefaultPanelColour (PanelColourId::itemColour1, juce::Colours::white);
    setDefaultPanelColour (PanelColourId::itemColour2, juce::Colour (0x7fffffff));
    setDefaultPanelColour (PanelColourId::itemColour3, juce::Colour (0x33ffffff));
}

std::unique_ptr<juce::Component> FilterDisplayPanel::buildConnectedContent (int)
{
    auto graph = std::make_unique<FilterGraph>();
    const auto background = findPanelColour (PanelColourId::bgColour);

    graph->setGridVisible (false);
    graph->setFlatColours (true);
    graph->setColour (FilterGraph::backgroundColourId, background);
    graph->setColour (FilterGraph::lineColourId, findPanelColour (PanelColourId::itemColour1));
    graph->setColour (FilterGraph::fillColourId, findPanelColour (PanelColourId::itemColour2));
    graph->setOpaque (background.isOpaque());

    // Refreshes about 33 times a second. Each new graph has to start the timer again, because
    // timerCallback() stops it once the graph or the module is gone.
    startTimer (30);
    return graph;
}

void FilterDisplayPanel::timerCallback()
{
    auto* graph = dynamic_cast<FilterGraph*> (getConnectedContent());
    const auto* module = getConnectedProcessor();

    if (graph == nullptr || module == nullptr)
        return stopTimer();

    // Stays empty for a module of any other type, which leaves the graph without filters.
    std::vector<FilterGraph::Filter> filters;

    // An equaliser gives several filters, a FilterEffect just one. A sample rate of 0 is replaced
    // by 44100.
    if (const auto* eq = dynamic_cast<const CurveEq*> (module))
        filters = FilterDragOverlay::getFilters (*eq);
    else if (const auto* filter = dynamic_cast<const FilterEffect*> (module))
        filters = { { filter->getDisplayCoefficients (0), module->getSampleRate() > 0.0 ? module->getSampleRate() : 44100.0 } };

    // Switching the module off makes every filter inactive, but switching it on does not revive
    // one that was inactive itself.
    for (auto& filter : filters)
        filter.isActive = filter.isActive && ! module->isOff();

    graph->setFilters (std::move (filters));
}

} // namespace orva
