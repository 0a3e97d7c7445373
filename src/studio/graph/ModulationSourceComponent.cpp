/*
 * Lets a modulation source be dragged onto what it shall drive, and plots its recent values as
 * bars. A right-click opens the list of its targets instead. The plotter's timer turns the history
 * into a list of rectangles, and paint draws that list without touching the history, so a repaint
 * for another reason shows the same bars.
 */
#include "studio/graph/ModulationSourceComponent.h"

#include "base/text/EmbeddedFonts.h"
#include "core/controller/MainController.h"
#include "studio/graph/MacroPropertyEditor.h"
#include "studio/graph/DspNetworkGraph.h"

namespace scriptnode
{

ModulationSourceBaseComponent::ModulationSourceBaseComponent (ModulationSourceNode& node)
    : SimpleTimer (&node.getLink().controller.getUIUpdater()), source (&node)
{
}

void ModulationSourceBaseComponent::mouseDown (const juce::MouseEvent& event)
{
    if (event.mods.isRightButtonDown())
        MacroPropertyEditor::show (*this, "Edit Modulation Targets", *source, source->getValueTree(), PropertyIds::ModulationTargets);
}

void ModulationSourceBaseComponent::mouseDrag (const juce::MouseEvent& event)
{
    // The drag is started at the root of the graph, and without a root that is a
    // DragAndDropContainer nothing happens. Mouse drags keep coming during the gesture, hence the
    // test below for one that is already active.
    auto* graph = findParentComponentOfClass<DspNetworkGraph>();
    auto* container = graph != nullptr ? dynamic_cast<juce::DragAndDropContainer*> (graph->getRootComponent()) : nullptr;

    // Any node of the graph may be the target.
    if (container == nullptr || container->isDragAndDropActive() || event.mods.isRightButtonDown())
        return;

    juce::Image image (juce::Image::ARGB, 100, 60, true);
    juce::Graphics g (image);
    g.fillAll (juce::Colour (0x6690ffb1));
    g.setColour (juce::Colours::black);
    g.setFont (orva::EmbeddedFonts::getBoldFont (14.0f));
    g.drawText (readNodeId (*source), image.getBounds(), juce::Justification::centred);

    // The parameter id stays empty and the flag is true, the same form that the menu of
    // MacroPropertyEditor uses for modulation sources.
    container->startDragging (DspHelpers::createDragDescription (readNodeId (*source), {}, true), this, juce::ScaledImage (image));
}

void ModulationSourceBaseComponent::paint (juce::Graphics& g)
{
    g.setColour (juce::Colours::white.withAlpha (0.1f));
    g.drawRect (getLocalBounds());
    g.setColour (juce::Colours::white.withAlpha (0.4f));
    g.setFont (orva::EmbeddedFonts::getBoldFont (14.0f));
    g.drawText ("Drag to modulation target", getLocalBounds(), juce::Justification::centred);
}

//==============================================================================
void ModulationSourcePlotter::timerCallback()
{
    // The flag flips with each call, so every second tick is left out, and hidden plotters do no
    // work.
    if (std::exchange (skipsTick, ! skipsTick) || ! isShowing())
        return;

    auto* history = source->getHistory();
    const auto numColumns = juce::jmax (1, getWidth() - 4), perColumn = ModulationHistory::size / numColumns;

    // Not before there are some new columns
    if (history == nullptr || history->getNumNew() < 4 * perColumn)
        return;

    values.resize (ModulationHistory::size);

    // If reading fails, the bars of the last successful round stay.
    if (! history->read (values))
        return;

    bars.clear();

    for (int x = 0; x < numColumns; ++x)
    {
        // The larger magnitude counts, whatever its sign: a column between -0.8 and 0.3 gives 0.8.
        // Values beyond 1 are cut off.
        const auto column = juce::FloatVectorOperations::findMinAndMax (values.data() + x * perColumn, perColumn);
        const auto level = juce::jlimit (0.0f, 1.0f, juce::jmax (std::abs (column.getStart()), std::abs (column.getEnd())));
        const auto height = level * static_cast<float> (getHeight() - 4);
        // Bars stand on a margin of 2 pixels. At a height of 50, a level of 0.5 gives a bar of 23
        // that starts at y = 25 and ends at 48.
        bars.addWithoutMerging ({ static_cast<float> (x + 2), static_cast<float> (getHeight() - 2) - height, 1.0f, height });
    }

    repaint();
}

void ModulationSourcePlotter::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colour (0xff333333));
    g.setColour (juce::Colour (0xff999999));
    g.fillRectList (bars);
    // Comes last so that the frame and the hint lie over the bars. Before fillAll they would be
    // painted over.
    ModulationSourceBaseComponent::paint (g);
}

} // namespace scriptnode
