#pragma once

#include "base/interface/SliderModes.h"
#include "scripting/content/ScriptComponent.h"
#include "scripting/content/components/ComponentImage.h"

namespace orva::ScriptingApi
{

/** A knob or slider. Its mode says what the value means, and sets range, step and unit unless the script has set them itself.

    In the style "Range" it also has a lower and an upper value. */
class ScriptSlider : public ScriptComponent
{
public:
    struct Index
    {
        enum
        {
            mode = PropertyIndex::numBaseProperties, style, stepSize, middlePosition, suffix, filmstripImage, numStrips, isVertical,
            scaleFactor, mouseSensitivity, dragDirection, showValuePopup, showTextBox
        };
    };

    ScriptSlider (Content&, const juce::Identifier& name, int x, int y);

    static juce::Identifier getClassType()                  { return "ScriptSlider"; }
    juce::Identifier getObjectName() const override         { return getClassType(); }
    bool isAutomatable() const override                     { return true; }
    std::optional<int> getMovingPart (const juce::var&) const override      { return 0; }
    juce::StringArray getPropertyChoices (int index) const override;

    //==============================================================================
    void setMode (const juce::String& modeName);
    void setStyle (const juce::String& styleName);
    void setRange (double minimum, double maximum, double stepSize);

    /** A range that goes beyond it locks the control. */
    static constexpr double largestValue = 100000.0;

    /** The value that lies in the middle of the travel; -1 for an even travel. */
    void setMidPoint (double);

    SliderMode getMode() const;

    /** The unit behind the value: that of the mode, unless the script has set another one. Empty for a panorama, which has two. */
    juce::String getSuffix() const;

    enum class Style { Knob, Horizontal, Vertical, Range };
    Style getStyle() const noexcept                         { return style; }

    /** Empty for the default look. */
    juce::Image getImage() const                            { return image.get(); }

    //==============================================================================
    // For the style "Range"; otherwise the range is 0 to 1 and can't be changed

    void setMinValue (double);
    void setMaxValue (double);
    double getMinValue() const;
    double getMaxValue() const;
    bool contains (double) const;

    //==============================================================================
    /** Both need a middle position. */
    void setValueNormalized (double normalizedValue) override;
    double getValueNormalized() const override;

    juce::NormalisableRange<double> getTravel() const override;
    void resetValueToDefault() override;
    bool limitValueToRange() override;
    juce::ValueTree exportAsValueTree() const override;
    void restoreFromValueTree (const juce::ValueTree&) override;

protected:
    void applyProperty (int index, const juce::var& newValue, juce::NotificationType) override;
    void deactivateDefaultProperties() override;
    std::vector<LinkOverride> getLinkOverrides() const override;

private:
    /** Its own, also while it is linked. Then those of the other slider say what is shown. */
    double getNumber (int index) const                      { return toDouble (getProperties().get (index)); }
    juce::ReferenceCountedObjectPtr<ScriptSlider> getLinkedSlider() const;
    bool hasRangeOf (const juce::NormalisableRange<double>&) const;
    bool hasMiddle() const;
    double limitToRange (double) const;
    void storeMidPoint (double);
    bool isRange (const char* askingFunction) const;
    void setEnd (Relaxed<double> ScriptSlider::* end, double newValue);
    double getEnd (Relaxed<double> ScriptSlider::* end) const;

    template <typename Choice>
    void follow (Relaxed<Choice>& present, Choice next, int propertyIndex);

    Relaxed<SliderMode> mode { SliderMode::Linear };
    Relaxed<bool> isMiddleChosen { false };      // by the script: the middle that a mode brings along moves with the range
    Relaxed<Style> style { Style::Knob };
    Relaxed<double> lowerValue { 0.0 }, upperValue { 1.0 };
    Relaxed<double> valueBeyondRange { std::numeric_limits<double>::quiet_NaN() };      // as a state says: it stays
    ComponentImage image;
};

} // namespace orva::ScriptingApi
