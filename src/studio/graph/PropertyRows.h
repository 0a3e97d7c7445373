#pragma once

#include "studio/graph/UserEdit.h"
#include "ui/lookandfeel/OvPropertyPanelLookAndFeel.h"

namespace scriptnode
{

/** The row that edits this property of a part of the node's tree. Its kind follows from the name. */
std::unique_ptr<juce::PropertyComponent> makePropertyComponent (NodeBase&, const juce::ValueTree& part, const juce::Identifier& id);

/** The row of a setting that is no parameter: a tree in the node's "Properties". */
std::unique_ptr<juce::PropertyComponent> makeNodePropertyComponent (NodeBase&, const juce::ValueTree& setting);

/** Of texts and choices. */
inline const juce::Colour fieldColour (0xffaaaaaa);

/** On or off. */
class ToggleButtonPropertyComponent : public juce::PropertyComponent,
                                      private juce::Value::Listener
{
public:
    ToggleButtonPropertyComponent (const juce::String& name, const juce::Value&);

    void refresh() override {}

private:
    void valueChanged (juce::Value&) override;

    OvPropertyPanelLookAndFeel look;
    juce::TextButton button;
    juce::Value value;
};

/** A bar whose range grows when something else is typed. When the value comes from elsewhere and lies outside, the limits are read anew. */
class SliderWithLimit : public juce::PropertyComponent,
                        private juce::Value::Listener
{
public:
    SliderWithLimit (const juce::String& name, const juce::Value&, std::function<juce::Range<double>()> readLimits, double interval);

    void refresh() override {}

private:
    struct Setter : public juce::Slider
    {
        Setter();
        ~Setter() override                  { setLookAndFeel (nullptr); }

        void setLimits (juce::Range<double>, double newInterval);
        double snapValue (double, DragMode) override;
        double getValueFromText (const juce::String&) override;
        juce::String getTextFromValue (double) override;

        struct Look : public juce::LookAndFeel_V3
        {
            juce::Label* createSliderTextBox (juce::Slider&) override;
            void drawLinearSlider (juce::Graphics&, int, int, int, int, float, float, float, juce::Slider::SliderStyle, juce::Slider&) override;
        };

        Look look;
        double interval = 0.01;
    };

    void valueChanged (juce::Value&) override;

    const std::function<juce::Range<double>()> readLimits;
    juce::Value value;
    Setter slider;
};

/** A colour as text, and a swatch that opens a selector. */
class ColourSelectorPropertyComponent : public juce::PropertyComponent
{
public:
    ColourSelectorPropertyComponent (const juce::String& name, const juce::Value&);

    void refresh() override                 { content.refresh(); }

private:
    struct ColourComp : public juce::Component,
                        private juce::ChangeListener,
                        private juce::Value::Listener
    {
        explicit ColourComp (const juce::Value&);
        ~ColourComp() override;

        void refresh();
        void paint (juce::Graphics&) override;
        void resized() override             { label.setBounds (getLocalBounds().removeFromLeft (80)); }
        void mouseDown (const juce::MouseEvent&) override;
        void changeListenerCallback (juce::ChangeBroadcaster*) override;
        void valueChanged (juce::Value&) override       { refresh(); }
        void store (juce::Colour);

        juce::Value value;
        juce::Label label;
        juce::Colour colour;
        SafePointer<juce::ColourSelector> openSelector;     // may outlive this for a moment
    };

    ColourComp content;
};

} // namespace scriptnode
