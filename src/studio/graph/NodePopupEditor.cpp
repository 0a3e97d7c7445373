#include "studio/graph/NodePopupEditor.h"

#include "nodes/algorithm/HardcodedNode.h"
#include "studio/graph/CodePopup.h"
#include "studio/graph/NodeIcons.h"
#include "studio/graph/ScrollableParent.h"

namespace scriptnode
{

static constexpr int buttonStripHeight = 50;

NodePopupEditor::NodePopupEditor (NodeComponent& view)
    : node (&view.getNode()), editor (*node, false, node->getValueTree(), { PropertyIds::Nameless }),
      exportButton ("export", this, NodeIcons()), wrapButton ("wrap", this, NodeIcons()), surroundButton ("surround", this, NodeIcons())
{
    setName ("Edit Node Properties");
    wrapButton.setTooltip ("Move the node into a new container (W)");
    surroundButton.setTooltip ("Surround the node with a pair of others (S)");
    exportButton.setTooltip ("Export the node (E)");

    for (auto* child : std::initializer_list<juce::Component*> { &editor, &exportButton, &wrapButton, &surroundButton })
        addAndMakeVisible (child);

    // The buttons have keys of their own, so Tab goes to the first property.
    for (auto* button : { &exportButton, &wrapButton, &surroundButton })
        button->setWantsKeyboardFocus (false);

    setWantsKeyboardFocus (true);
    setSize (editor.getWidth(), editor.getHeight() + buttonStripHeight);
}

void NodePopupEditor::resized()
{
    auto area = getLocalBounds();
    auto strip = area.removeFromTop (buttonStripHeight);
    const auto column = getWidth() / 3;

    for (auto* button : { &wrapButton, &surroundButton, &exportButton })
        button->setBounds (strip.removeFromLeft (column).withSizeKeepingCentre (32, 32));

    editor.setBounds (area);
}

bool NodePopupEditor::keyPressed (const juce::KeyPress& key)
{
    if (key.getModifiers().isCommandDown())
        return false;

    switch (juce::CharacterFunctions::toUpperCase (static_cast<juce::juce_wchar> (key.getKeyCode())))
    {
        case 'E':   buttonClicked (&exportButton); return true;
        case 'W':   buttonClicked (&wrapButton); return true;
        case 'S':   buttonClicked (&surroundButton); return true;
        case 'O':   showCodeEditor (*node, *this); return true;
        default:    return false;
    }
}

void NodePopupEditor::fillMenu (juce::PopupMenu& menu, const juce::Button* button) const
{
    if (button == &wrapButton)
    {
        menu.addSectionHeader ("Move into container");
        menu.addItem (NodeComponent::WrapIntoChain, "Wrap into chain");
        menu.addItem (NodeComponent::WrapIntoSplit, "Wrap into split");
        menu.addItem (NodeComponent::WrapIntoMulti, "Wrap into multi");
        menu.addItem (NodeComponent::WrapIntoFrame, "Wrap into frame");
        menu.addItem (NodeComponent::WrapIntoOversample4, "Wrap into oversample4");
    }
    else if (button == &surroundButton)
    {
        menu.addSectionHeader ("Surround with Node pair");
        menu.addItem (NodeComponent::SurroundWithFeedback, "Surround with feedback");
        menu.addItem (NodeComponent::SurroundWithMidSide, "Surround with M/S");
    }
    else
    {
        const TreeReader lock (*node);

        if (node->getAsRestorableNode() != nullptr)
        {
            menu.addItem (NodeComponent::UnfreezeNode, "Unfreeze Node");
            menu.addSeparator();
        }

        if (node->getValueTree()[PropertyIds::FreezedId].toString().isNotEmpty())
        {
            menu.addItem (NodeComponent::FreezeNode, "Freeze Node (discard changes)");
            menu.addSeparator();
        }

        menu.addSectionHeader ("Export Node");
        menu.addItem (NodeComponent::ExportCustomClass, "Export as custom CPP class");
        menu.addItem (NodeComponent::ExportProjectClass, "Export as project CPP class");
        menu.addItem (NodeComponent::ExportSnippet, "Export as Base64 snippet");
        menu.addItem (NodeComponent::CreateScreenshot, "Create screenshot");
    }
}

void NodePopupEditor::buttonClicked (juce::Button* button)
{
    juce::PopupMenu menu;
    fillMenu (menu, button);
    menu.setLookAndFeel (&getLookAndFeel());
    auto* parent = findParentComponentOfClass<DspNetworkGraph::ScrollableParent>();

    menu.showMenuAsync (juce::PopupMenu::Options().withTargetComponent (button).withParentComponent (getTopLevelComponent()),
                        [n = node, safeParent = SafePointer (parent)] (int action)
    {
        // The view that the popup was opened for may have been made anew.
        auto* view = safeParent != nullptr ? safeParent->getGraph().findComponent (*n) : nullptr;

        if (action != 0 && view != nullptr)
        {
            view->handleContextMenuResult (action);
            safeParent->closeModalComponent();
        }
    });
}

} // namespace scriptnode
