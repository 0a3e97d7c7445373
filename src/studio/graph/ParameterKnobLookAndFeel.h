#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace scriptnode
{

/** The knobs of the graph editor. Below the dial stands the parameter's name, and its value while the mouse is there. */
class ParameterKnobLookAndFeel : public juce::LookAndFeel_V3
{
public:
    /** The property of a knob that its ring shows, where that isn't the knob's own value. */
    static inline const juce::Identifier modulatedValue { "modulatedValue" };

    class SliderLabel : public juce::Label
    {
    public:
        explicit SliderLabel (juce::Slider&);

        /** The value while the knob is in use, else the name. */
        void refreshText();
        void showValueText();

        void mouseEnter (const juce::MouseEvent&) override      { refreshText(); }
        void mouseExit (const juce::MouseEvent&) override       { refreshText(); }
        void resized() override;

    protected:
        void editorShown (juce::TextEditor*) override;

    private:
        juce::Slider& slider;
    };

    juce::Font getLabelFont (juce::Label&) override;
    juce::Label* createSliderTextBox (juce::Slider&) override;
    void drawRotarySlider (juce::Graphics&, int x, int y, int width, int height, float position, float startAngle, float endAngle, juce::Slider&) override;

    /** Where the dial is on a knob. */
    static juce::Rectangle<int> getDialBounds (const juce::Slider&);
};

} // namespace scriptnode
