#include "studio/graph/ParameterComponent.h"

#include "base/prompts/UserPrompt.h"
#include "core/controller/MainController.h"
#include "nodes/network/DspHelpers.h"
#include "nodes/network/GraphActions.h"
#include "studio/graph/NodeIcons.h"

namespace scriptnode
{

MacroParameterSlider::MacroParameterSlider (NodeBase& n, int index) : node (&n), slider (n, index)
{
    addAndMakeVisible (slider);
    setWantsKeyboardFocus (true);
}

void MacroParameterSlider::setDragMode (bool shouldDrag)
{
    if (std::exchange (isInDragMode, shouldDrag) == shouldDrag)
        return;

    // Disabled, it leaves the mouse to this component.
    slider.setInterceptsMouseClicks (! shouldDrag, ! shouldDrag);
    repaint();
}

void MacroParameterSlider::mouseDrag (const juce::MouseEvent&)
{
    auto* container = juce::DragAndDropContainer::findParentDragContainerFor (this);

    if (isInDragMode && container != nullptr && slider.getParameter() != nullptr)
        container->startDragging (DspHelpers::createDragDescription (readNodeId (*node), slider.getParameter()->getParameterId(), false), &slider);
}

void MacroParameterSlider::paintOverChildren (juce::Graphics& g)
{
    const auto area = getLocalBounds().toFloat().reduced (2.0f);

    if (isInDragMode)
    {
        g.setColour (juce::Colour (0x3390ffb1));
        g.fillRoundedRectangle (area, 3.0f);
    }

    if (hasKeyboardFocus (true))
    {
        g.setColour (juce::Colour (0xff90ffb1));
        g.drawRoundedRectangle (area, 3.0f, 1.0f);
    }
}

/** What the Delete key takes is outlined: this or the selected nodes. */
void MacroParameterSlider::focusOfChildComponentChanged (FocusChangeType)
{
    repaint();
    const TreeReader lock (*node);

    if (auto* network = node->getNetwork(); network != nullptr && hasKeyboardFocus (true))
        network->getSelection().deselectAll();
}

bool MacroParameterSlider::keyPressed (const juce::KeyPress& key)
{
    const auto isDelete = key.isKeyCode (juce::KeyPress::deleteKey) || key.isKeyCode (juce::KeyPress::backspaceKey);

    if (! isDelete || key.getModifiers().isAnyModifierKeyDown() || slider.getParameter() == nullptr)
        return false;

    // The view follows later, when this function has returned.
    UserEdit::remove (*node, slider.getParameter()->getValueTree());
    return true;
}

//==============================================================================
ParameterComponent::ParameterComponent (ContainerComponent& container)
    : node (&container.getNode()), dragButton ("drag", this, NodeIcons()), addButton ("add", this, NodeIcons())
{
    dragButton.setClickingTogglesState (true);
    dragButton.addListener (&dragButton);
    dragButton.setTooltip ("Drag the knobs to what they shall drive");
    addButton.setTooltip ("Add a macro parameter");

    for (auto* button : { &dragButton, &addButton })
    {
        button->setWantsKeyboardFocus (false);
        addAndMakeVisible (button);
    }

    setViewportIgnoreDragFlag (true);
    rebuildSliders();
}

void ParameterComponent::rebuildSliders()
{
    sliders.clear();

    const auto number = readTree (*node, [this] { return static_cast<int> (node->getParameters().size()); });

    for (int i = 0; i < number; ++i)
    {
        addAndMakeVisible (*sliders.emplace_back (std::make_unique<MacroParameterSlider> (*node, i)));
        sliders.back()->setDragMode (dragButton.getToggleState());
    }

    resized();
}

void ParameterComponent::treeChanged (const juce::ValueTree& part, const juce::Identifier& property)
{
    if (part.hasType (PropertyIds::Parameters) || (part.hasType (PropertyIds::Parameter) && property == PropertyIds::ID))
        return rebuildSliders();

    for (auto& slider : sliders)
        slider->update();
}

void ParameterComponent::resized()
{
    auto area = getLocalBounds();
    const auto side = juce::jmin (getWidth(), getHeight() / 3);
    auto buttons = area.removeFromLeft (side);
    addButton.setBounds (buttons.removeFromTop (side).reduced (3));
    dragButton.setBounds (buttons.removeFromTop (side).reduced (3));

    for (auto& slider : sliders)
        slider->setBounds (area.removeFromLeft (100));
}

void ParameterComponent::buttonClicked (juce::Button* button)
{
    if (button == &addButton)
        askForNewParameter ("Enter the parameter name");
    else
        for (auto& slider : sliders)
            slider->setDragMode (dragButton.getToggleState());
}

void ParameterComponent::askForNewParameter (const juce::String& message)
{
    node->getLink().controller.getUserPrompt().askName ("Parameter", message, {}, [safe = SafePointer (this)] (const std::optional<juce::String>& name)
    {
        if (safe != nullptr && name.has_value() && name->isNotEmpty())
            safe->addParameter (*name);
    });
}

void ParameterComponent::addParameter (const juce::String& name)
{
    if (readTree (*node, [&] { return node->getParameter (name) != nullptr; }))
    {
        const auto askAgain = [safe = SafePointer (this)]
        {
            if (safe != nullptr)
                safe->askForNewParameter ("Enter a new parameter name");
        };

        return node->getLink().controller.getUserPrompt().showMessage ("Already there", "The parameter " + name + " already exists. You need to be more creative.",
                                                                       orva::UserPrompt::Icon::information, askAgain);
    }

    const UserEdit edit (*node);
    GraphActions::addMacroParameter (static_cast<NodeContainer&> (*node), name);
}

} // namespace scriptnode
