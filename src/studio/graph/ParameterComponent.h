#pragma once

#include "studio/graph/ContainerComponent.h"
#include "studio/graph/ParameterSlider.h"
#include "ui/widgets/OrvaShapeButton.h"

namespace scriptnode
{

/** A knob of a container. In drag mode it is dragged onto a knob inside the container, to drive that one. */
class MacroParameterSlider : public juce::Component
{
public:
    MacroParameterSlider (NodeBase&, int parameterIndex);

    void setDragMode (bool shouldDrag);
    void update()                                           { slider.update(); }

    void mouseDrag (const juce::MouseEvent&) override;
    void paintOverChildren (juce::Graphics&) override;
    bool keyPressed (const juce::KeyPress&) override;
    void focusOfChildComponentChanged (FocusChangeType) override;
    void resized() override                                 { slider.setBounds (getLocalBounds().withTrimmedBottom (10)); }

private:
    const NodeBase::Ptr node;
    ParameterSlider slider;
    bool isInDragMode = false;
};

/** The macro parameters of a container, with a button that adds one and one that starts the drag mode. */
class ParameterComponent : public juce::Component,
                           private juce::Button::Listener
{
public:
    explicit ParameterComponent (ContainerComponent&);

    void treeChanged (const juce::ValueTree& part, const juce::Identifier& property);

    void paint (juce::Graphics& g) override                 { g.fillAll (juce::Colours::black.withAlpha (0.1f)); }
    void resized() override;

private:
    void rebuildSliders();
    void buttonClicked (juce::Button*) override;
    void askForNewParameter (const juce::String& message);
    void addParameter (const juce::String& name);

    const NodeBase::Ptr node;
    orva::OrvaShapeButton dragButton, addButton;
    std::vector<std::unique_ptr<MacroParameterSlider>> sliders;
};

} // namespace scriptnode
