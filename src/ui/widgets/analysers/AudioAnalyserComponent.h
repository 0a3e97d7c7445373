#pragma once

#include <juce_gui_basics/juce_gui_basics.h>
#include "base/notices/GroupedTimer.h"
#include "dsp/AnalyserRingBuffer.h"

namespace orva
{

/** Base of the displays that draw the last stretch of a signal, again and again. */
class AudioAnalyserComponent : public juce::Component,
                               private GroupedTimer
{
public:
    enum ColourIds
    {
        backgroundColour = 12,
        fillColour,
        lineColour
    };

    /** The sound that is shown. Its buffer is only used before the function that gave it is called again. */
    struct Input
    {
        const AnalyserRingBuffer* buffer = nullptr;     ///< null when the module is gone or shows nothing
        double sampleRate = 0.0;
    };

    explicit AudioAnalyserComponent (std::function<Input()> getInput);

    void paint (juce::Graphics&) override;
    void resized() override     { refresh(); }

protected:
    /** Takes the signal, oldest sample first. Returns whether there is anything new to see. */
    virtual bool update (const juce::AudioBuffer<float>& stereo, double sampleRate) = 0;

    virtual void draw (juce::Graphics&) = 0;

private:
    void timerCallback() override;
    void refresh();

    const std::function<Input()> getInput;
    juce::AudioBuffer<float> signal;
    bool hasSignal = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (AudioAnalyserComponent)
};

} // namespace orva
