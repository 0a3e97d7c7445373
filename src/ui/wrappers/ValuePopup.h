#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

class FontRegistry;
class ScriptCreatedComponentWrapper;

/** The look of value popups. A script may give an object with any of the values; the others keep their defaults. */
struct ValuePopupStyle
{
    ValuePopupStyle (const FontRegistry&, const juce::var& object);

    juce::Font font;
    float borderSize, borderRadius;
    int margin;
    juce::Colour border, top, bottom, text;
};

/** The box with the value of a control that is being dragged. It follows the value by itself. */
class ValuePopup : public juce::Component,
                   private juce::Timer
{
public:
    explicit ValuePopup (const ScriptCreatedComponentWrapper&);

    /** Takes the size that the text needs; the position stays. */
    void updateText();
    const juce::String& getText() const noexcept    { return currentText; }

    void paint (juce::Graphics&) override;

private:
    void timerCallback() override    { updateText(); }

    const ScriptCreatedComponentWrapper& wrapper;
    const ValuePopupStyle style;
    juce::String currentText;
    juce::DropShadower shadower { juce::DropShadow (juce::Colours::black, 10, {}) };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ValuePopup)
};

} // namespace orva
