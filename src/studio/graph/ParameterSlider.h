#pragma once

#include "base/notices/PooledUIUpdater.h"
#include "studio/graph/ParameterKnobLookAndFeel.h"
#include "studio/graph/UserEdit.h"

namespace scriptnode
{

/** The knob of one parameter. Its ring follows what modulates the parameter; a connection that sets the value disables the knob.

    Drop a modulation source or a macro parameter on it to connect them. A right-click edits the connections. */
class ParameterSlider : public juce::Slider,
                        public juce::DragAndDropTarget,
                        private PooledUIUpdater::SimpleTimer
{
public:
    ParameterSlider (NodeBase&, int parameterIndex);
    ~ParameterSlider() override;

    /** Null for a number without a parameter. */
    NodeParameter* getParameter() const noexcept            { return parameter.get(); }

    /** The parameter's tree or its connections have changed. */
    void update();

    void mouseDown (const juce::MouseEvent&) override;
    void mouseEnter (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;
    double getValueFromText (const juce::String&) override;
    juce::String getTextFromValue (double) override;

    bool isInterestedInDragSource (const SourceDetails&) override;
    void itemDragEnter (const SourceDetails&) override      { setDropHover (true); }
    void itemDragExit (const SourceDetails&) override       { setDropHover (false); }
    void itemDropped (const SourceDetails&) override;

protected:
    void valueChanged() override;
    void startedDragging() override;
    void stoppedDragging() override;

private:
    void timerCallback() override;
    void showValue (double);
    void setDropHover (bool isOver);
    void refreshLabel (bool showsValue = false);

    const NodeBase::Ptr node;
    const NodeParameter::Ptr parameter;
    const juce::SharedResourcePointer<ParameterKnobLookAndFeel> look;
    double lastValue = 0.0;
    bool isDropHovering = false;
};

} // namespace scriptnode
