#pragma once

#include "nodes/algorithm/WrapperNode.h"
#include "studio/graph/NodeComponent.h"
#include "studio/graph/ParameterSlider.h"

namespace scriptnode
{

/** The view of a node with an algorithm: its display, if it has one, and rows of knobs. */
class DefaultParameterNodeComponent : public NodeComponent
{
public:
    explicit DefaultParameterNodeComponent (WrapperNode&);

    void treeChanged (const juce::ValueTree&, const juce::Identifier&) override;
    void resized() override;

private:
    void rebuildSliders();

    const std::unique_ptr<juce::Component> display;
    const int displayHeight;
    std::vector<std::unique_ptr<ParameterSlider>> sliders;
};

} // namespace scriptnode
