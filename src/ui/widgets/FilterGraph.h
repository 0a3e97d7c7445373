#pragma once

#include <vector>
#include <juce_audio_basics/juce_audio_basics.h>
#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** Draws what filters do together to each frequency. */
class FilterGraph : public juce::Component,
                    public juce::SettableTooltipClient
{
public:
    /** The colours of the flat look. */
    enum ColourIds
    {
        backgroundColourId = 1024,
        lineColourId,
        fillColourId
    };

    struct Filter
    {
        juce::IIRCoefficients coefficients { 1.0, 0.0, 0.0, 1.0, 0.0, 0.0 };
        double sampleRate = 44100.0;
        bool isActive = true;

        float getMagnitude (double frequency) const;
        bool operator== (const Filter&) const;
    };

    FilterGraph();

    /** Without an active one there is a flat line. */
    void setFilters (std::vector<Filter> newFilters);
    const std::vector<Filter>& getFilters() const noexcept      { return filters; }

    void setGridVisible (bool shouldBeVisible);
    void setFlatColours (bool shouldBeFlat);

    /** The axis, from 20 Hz to 20 kHz. */
    float getXForFrequency (float hertz) const;
    float getFrequencyForX (float x) const;

    void mouseMove (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;
    void resized() override                                     { updateResponse(); }

private:
    float getLineY (int line) const;
    float getPixelsPerDecibel() const;
    void paintGrid (juce::Graphics&) const;
    void updateResponse();

    std::vector<Filter> filters;
    juce::Path response;                        ///< kept, since what lies behind it may move all the time
    bool isGridVisible = true, isFlat = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (FilterGraph)
};

} // namespace orva
