#pragma once

#include "studio/graph/NodeComponent.h"
#include "studio/graph/NodeIcons.h"
#include "ui/widgets/OrvaShapeButton.h"

namespace scriptnode
{

/** The title bar of a node: a click selects the node, a double click folds it, a right-click edits its properties, a drag moves it,
    and with Alt it copies it. A macro parameter that is dropped on the power button switches the node on and off. */
class NodeComponent::Header : public juce::Component,
                              public juce::DragAndDropTarget,
                              private juce::Button::Listener
{
public:
    explicit Header (NodeComponent&);

    static juce::String getPowerIconName (const NodeBase&, bool isSecond);

    /** Reads what it shows from the node's tree. */
    void update();

    void paint (juce::Graphics&) override;
    void resized() override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;

    bool isInterestedInDragSource (const SourceDetails&) override   { return true; }
    void itemDragEnter (const SourceDetails&) override;
    void itemDragMove (const SourceDetails& details) override       { itemDragEnter (details); }
    void itemDragExit (const SourceDetails&) override               { setDropHover (false); }
    void itemDropped (const SourceDetails&) override;

    bool isDragging = false;

private:
    void buttonClicked (juce::Button*) override;
    void setDropHover (bool isOver);

    NodeComponent& parent;
    orva::OrvaShapeButton powerButton, deleteButton, parameterButton;
    juce::String title;
    juce::Colour colour;
    bool isHoveringOverBypass = false;
};

} // namespace scriptnode
