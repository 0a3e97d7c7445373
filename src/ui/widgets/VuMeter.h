#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** Shows a level that its owner sets from a timer: one value from 0 to 1, or two that fall slowly on a scale of decibels. */
class VuMeter : public juce::Component,
                public juce::SettableTooltipClient
{
public:
    enum Type
    {
        MonoHorizontal = 0,
        MonoVertical,
        StereoHorizontal,
        StereoVertical
    };

    enum ColourIds
    {
        backgroundColour = 0x400,
        ledColour,
        outlineColour
    };

    explicit VuMeter (Type = MonoHorizontal);

    void setType (Type);

    /** Lets the bar of a horizontal mono meter grow from the right edge. */
    void setRightToLeft (bool shouldGrowFromRight);

    /** Gains, of which a mono meter shows the first. Stereo meters fall by 3 dB with every call. */
    void setPeak (float left, float right = 0.0f);

    void paint (juce::Graphics&) override;

private:
    bool isStereo() const noexcept                  { return type == StereoHorizontal || type == StereoVertical; }
    void paintMono (juce::Graphics&) const;
    void paintStereo (juce::Graphics&) const;

    Type type;
    bool isRightToLeft = false;
    float leftLevel = 0.0f, rightLevel = 0.0f;      ///< decibels in a stereo meter

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (VuMeter)
};

} // namespace orva
