#include "studio/graph/NodeHeader.h"

#include "base/text/EmbeddedFonts.h"
#include "core/tree/Processor.h"
#include "scripting/graphics/ApiHelpers.h"
#include "studio/graph/DspNetworkGraph.h"

namespace scriptnode
{

/** Every node can be switched off, also one of a type without an icon. */
static juce::String findPowerIcon (const NodeBase& node, bool isSecond)
{
    const TreeReader lock (node);
    const auto name = NodeComponent::Header::getPowerIconName (node, isSecond);
    return NodeIcons().createPath (name).isEmpty() ? "on" : name;
}

NodeComponent::Header::Header (NodeComponent& p)
    : parent (p),
      powerButton (findPowerIcon (p.getNode(), false), this, NodeIcons(), findPowerIcon (p.getNode(), true)),
      deleteButton ("delete", this, NodeIcons()),
      parameterButton ("parameter", this, NodeIcons())
{
    for (auto* button : { &powerButton, &parameterButton })
    {
        button->setClickingTogglesState (true);
        button->addListener (button);
    }

    powerButton.setTooltip ("Switch the node on or off");
    deleteButton.setTooltip ("Delete the node");
    parameterButton.setTooltip ("Show the macro parameters");

    for (auto* button : { &powerButton, &deleteButton, &parameterButton })
    {
        button->setWantsKeyboardFocus (false);
        addChildComponent (button);
    }

    setViewportIgnoreDragFlag (true);       // a drag moves the node
    update();
}

juce::String NodeComponent::Header::getPowerIconName (const NodeBase& node, bool isSecond)
{
    const auto path = node.getValueTree()[PropertyIds::FactoryPath].toString();

    if (! path.startsWith ("container."))
        return "on";

    const auto type = path.fromFirstOccurrenceOf ("container.", false, false);

    if (! isSecond)
        return type;

    return type.contains ("frame") || type.contains ("oversample") || type.contains ("midi") || type.startsWith ("fix") ? "chain" : "on";
}

void NodeComponent::Header::update()
{
    const auto& node = parent.getNode();

    {
        const TreeReader lock (node);
        const auto& tree = node.getValueTree();
        title = tree[PropertyIds::ID].toString() + (node.isPolyphonic() ? " [poly]" : node.isSharedByVoices() ? " [shared]" : "");
        colour = ApiHelpers::colourFromVar (tree[PropertyIds::NodeColour]);

        powerButton.setToggleStateAndUpdateIcon (! static_cast<bool> (tree[PropertyIds::Bypassed]));
        parameterButton.setToggleStateAndUpdateIcon (tree[PropertyIds::ShowParameters]);

        powerButton.setVisible (! parent.isRoot() && tree[PropertyIds::DynamicBypass].toString().isEmpty());
        deleteButton.setVisible (! parent.isRoot());
        parameterButton.setVisible (parent.getNode().asContainer() != nullptr);
    }

    repaint();
}

void NodeComponent::Header::resized()
{
    auto area = getLocalBounds();
    const auto place = [&] (juce::Button& button, juce::Rectangle<int> square)
    {
        button.setBounds (square.withTrimmedLeft (3).withTrimmedRight (3).withTrimmedTop (3).withTrimmedBottom (3));
    };

    place (powerButton, area.removeFromLeft (getHeight()));
    place (parameterButton, area.removeFromLeft (getHeight()));
    place (deleteButton, area.removeFromRight (getHeight()));
}

void NodeComponent::Header::paint (juce::Graphics& g)
{
    g.fillAll (isDragging ? juce::Colour (0x88444444) : parent.getBorderColour());

    const auto font = orva::EmbeddedFonts::getBoldFont (14.0f);
    const auto titleWidth = font.getStringWidthFloat (title);
    g.setFont (font);

    auto free = getLocalBounds().toFloat().reduced (3.0f, 6.0f);

    for (auto* button : { &powerButton, &parameterButton })
        if (button->isVisible())
            free.removeFromLeft (static_cast<float> (button->getWidth() + 6));

    if (deleteButton.isVisible())
        free.removeFromRight (static_cast<float> (deleteButton.getWidth() + 6));

    if (! colour.isTransparent())
    {
        const auto gap = titleWidth + 10.0f;
        const auto side = (static_cast<float> (getWidth()) - gap) * 0.5f;
        g.setColour (colour);
        g.fillRoundedRectangle (free.withRight (juce::jmax (side, free.getX())), 2.0f);
        g.fillRoundedRectangle (free.withLeft (juce::jmin (side + gap, free.getRight())), 2.0f);
    }

    g.setColour (juce::Colours::white.withAlpha (parent.getNode().isBypassed() ? 0.5f : 1.0f));

    // In the middle of the node, unless a button is there
    const auto centred = getLocalBounds().toFloat().withSizeKeepingCentre (titleWidth, static_cast<float> (getHeight()));
    g.drawText (title, free.getX() <= centred.getX() && centred.getRight() <= free.getRight() ? getLocalBounds().toFloat() : free, juce::Justification::centred);

    if (isHoveringOverBypass)
    {
        g.setColour (juce::Colour (0xff90ffb1));
        g.drawRect (powerButton.getBounds().expanded (3));
    }
}

//==============================================================================
void NodeComponent::Header::buttonClicked (juce::Button* button)
{
    auto& node = parent.getNode();

    if (button == &powerButton)
    {
        UserEdit::set (node, node.getValueTree(), PropertyIds::Bypassed, ! powerButton.getToggleState());
    }
    else if (button == &parameterButton)
    {
        UserEdit::setViewProperty (node, PropertyIds::ShowParameters, parameterButton.getToggleState());
    }
    else if (button == &deleteButton)
    {
        const UserEdit edit (node);

        if (auto* network = edit.getNetwork())
            network->getSelection().deselect (node);

        UserEdit::remove (node, node.getValueTree());
    }
}

void NodeComponent::Header::mouseDown (const juce::MouseEvent& event)
{
    if (event.mods.isRightButtonDown())
        parent.handleContextMenuResult (EditProperties);
}

void NodeComponent::Header::mouseDrag (const juce::MouseEvent& event)
{
    constexpr auto dragDistance = 26;

    if (event.mods.isRightButtonDown())
        return;

    auto* graph = findParentComponentOfClass<DspNetworkGraph>();

    if (graph == nullptr)
        return;

    if (isDragging)
        graph->getNodeDrag().continueDrag (event);
    else if (event.getDistanceFromDragStart() >= dragDistance && ! parent.isRoot())
        isDragging = graph->getNodeDrag().start (parent, event);
}

void NodeComponent::Header::mouseUp (const juce::MouseEvent& event)
{
    if (event.mods.isRightButtonDown())
        return;

    auto* graph = findParentComponentOfClass<DspNetworkGraph>();

    if (isDragging && graph != nullptr)
    {
        graph->getNodeDrag().drop();
    }
    else if (! isDragging)
    {
        const TreeReader lock (parent.getNode());

        if (auto* network = parent.getNode().getNetwork())
            network->getSelection().addToSelection (parent.getNode(), event.mods);
    }
}

void NodeComponent::Header::mouseDoubleClick (const juce::MouseEvent&)
{
    const auto& node = parent.getNode();
    const TreeReader lock (node);
    UserEdit::setViewProperty (node, PropertyIds::Folded, ! static_cast<bool> (node.getValueTree()[PropertyIds::Folded]));
}

//==============================================================================
void NodeComponent::Header::setDropHover (bool isOver)
{
    if (std::exchange (isHoveringOverBypass, isOver) != isOver)
        repaint();
}

void NodeComponent::Header::itemDragEnter (const SourceDetails& details)
{
    const auto position = details.localPosition;
    setDropHover (powerButton.isVisible() && position.x < powerButton.getRight() && position.y < powerButton.getBottom());
}

void NodeComponent::Header::itemDropped (const SourceDetails& details)
{
    if (isHoveringOverBypass)
    {
        const UserEdit edit (parent.getNode());
        parent.getNode().addBypassConnection (details.description);
    }

    setDropHover (false);
}

} // namespace scriptnode
