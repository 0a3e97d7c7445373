#pragma once

#include "scripting/content/components/ScriptSlider.h"
#include "ui/widgets/OvSlider.h"
#include "ui/wrappers/ScriptCreatedComponentWrapper.h"

namespace orva
{

/** Shows a slider of a script. The widget sends its value by itself, but for the two values of the style "Range". */
class SliderWrapper : public ScriptCreatedComponentWrapper
{
public:
    using Control = ScriptingApi::ScriptSlider;
    using Index = Control::Index;

    SliderWrapper (ScriptContentComponent&, Control&, int index);

    void updateComponent (int propertyIndex, const juce::var& newValue) override;
    void updateValue (const juce::var&) override;

protected:
    juce::Point<int> getValuePopupPosition (juce::Rectangle<int> componentBounds) const override;
    juce::String getTextForValuePopup() const override;
    juce::String getTooltip() const override;

private:
    struct Filmstrip
    {
        juce::String name;
        int numStrips = 0;
        bool isVertical = true;
        double scaleFactor = 1.0;

        bool operator== (const Filmstrip&) const = default;
    };

    /** Of a slider with two thumbs */
    struct Range
    {
        double min = 0.0, max = 0.0;
        juce::var value;                // that of the thumb that has moved last
    };

    class RangeStep;

    double getNumber (int propertyIndex) const;
    void updateRange();
    void updateStyle();
    void applyStyle();
    void updateColours() override;
    void updateFilmstrip();
    void rangeWasDragged();
    Range getRange() const;
    void addRangeStep();

    Control& control;
    OvSlider& slider;
    Filmstrip filmstrip;
    Range rangeBefore;                  // while a thumb is held
    bool hasValidRange = true;
};

} // namespace orva
