#include "studio/graph/DefaultParameterNodeComponent.h"

#include "studio/graph/NodeViews.h"

namespace scriptnode
{

DefaultParameterNodeComponent::DefaultParameterNodeComponent (WrapperNode& wrapper)
    : NodeComponent (wrapper), display (createNodeDisplay (wrapper)), displayHeight (display != nullptr ? wrapper.getExtraHeight() : 0)
{
    if (display != nullptr)
        addAndMakeVisible (*display);

    setViewportIgnoreDragFlag (true);       // drags are for its knobs and its display
    rebuildSliders();
}

void DefaultParameterNodeComponent::rebuildSliders()
{
    sliders.clear();

    const auto number = readTree (*node, [this] { return static_cast<int> (node->getParameters().size()); });

    for (int i = 0; i < number; ++i)
        addAndMakeVisible (*sliders.emplace_back (std::make_unique<ParameterSlider> (*node, i)));

    resized();
}

void DefaultParameterNodeComponent::treeChanged (const juce::ValueTree& part, const juce::Identifier& property)
{
    NodeComponent::treeChanged (part, property);

    if (part.hasType (PropertyIds::Parameters))
        return rebuildSliders();

    for (auto& slider : sliders)
        slider->update();
}

void DefaultParameterNodeComponent::resized()
{
    NodeComponent::resized();
    auto area = getLocalBounds().reduced (10).withTrimmedTop (headerHeight);

    if (display != nullptr)
        display->setBounds (area.removeFromTop (displayHeight));

    const auto perRow = static_cast<size_t> (juce::jmax (1, getWidth() / 100));
    juce::Rectangle<int> row;

    for (size_t i = 0; i < sliders.size(); ++i)
    {
        if (i % perRow == 0)
            row = area.removeFromTop (66);

        sliders[i]->setBounds (row.removeFromLeft (100));
    }
}

} // namespace scriptnode
