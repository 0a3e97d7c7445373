#pragma once

#include "dsp/fft/RealFft.h"
#include "ui/widgets/analysers/AudioAnalyserComponent.h"

namespace orva
{

/** Draws the spectrum of a signal on a logarithmic axis. It rises quickly and falls slowly. */
class FFTDisplay : public AudioAnalyserComponent
{
public:
    enum class Window
    {
        BlackmanHarris = 1,
        Hann,
        FlatTop,
        Rectangular
    };

    using AudioAnalyserComponent::AudioAnalyserComponent;

    void setWindow (Window);

    /** Draws the phases instead of the magnitudes. */
    void setShowsPhase (bool shouldShowPhase) noexcept              { showsPhase = shouldShowPhase; }

    /** Where a frequency lies, for a spectrum behind something that has an axis of its own. */
    void setFrequencyToX (std::function<float (float hertz)> f)     { frequencyToX = std::move (f); }

protected:
    bool update (const juce::AudioBuffer<float>&, double sampleRate) override;
    void draw (juce::Graphics&) override;

private:
    /** A point of the curve, which stands for some neighbouring bins. */
    struct Point
    {
        int firstBin, endBin;
        float x, level;
    };

    void prepare (int numSamples, double sampleRate);
    void fillWindow();
    float getX (float hertz, float lowest, float highest) const;
    float getLevel (int bin) const;

    Window window = Window::BlackmanHarris;
    bool showsPhase = false;
    std::function<float (float)> frequencyToX;

    RealFft<float> fft;
    std::vector<float> windowValues, samples, real, imaginary;
    std::vector<Point> points;
    std::vector<float> decadeLines;
    double preparedRate = 0.0;
    int preparedWidth = 0;
    juce::Path spectrum;
};

} // namespace orva
