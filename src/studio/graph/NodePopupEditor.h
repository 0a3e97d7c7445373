#pragma once

#include "studio/graph/NodeComponent.h"
#include "studio/graph/PropertyEditor.h"
#include "ui/widgets/OrvaShapeButton.h"

namespace scriptnode
{

/** The properties of a node, below buttons that wrap it, surround it or export it (keys W, S and E). O opens its program. */
class NodePopupEditor : public juce::Component,
                        private juce::Button::Listener
{
public:
    explicit NodePopupEditor (NodeComponent&);

    bool keyPressed (const juce::KeyPress&) override;
    void resized() override;

private:
    void buttonClicked (juce::Button*) override;
    void fillMenu (juce::PopupMenu&, const juce::Button*) const;

    const NodeBase::Ptr node;
    PropertyEditor editor;
    orva::OrvaShapeButton exportButton, wrapButton, surroundButton;
};

} // namespace scriptnode
