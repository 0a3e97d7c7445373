#pragma once

#include <array>
#include <vector>
#include <juce_dsp/juce_dsp.h>

namespace orva
{

/** Works at 2, 4, 8 or 16 times the sample rate, through half-band filters of little delay.

    Many voices can share one: the buffers are the oversampler's, while what the filters remember is handed in with each call. */
class Oversampler
{
public:
    /** 1 to 4 doublings. */
    explicit Oversampler (int numDoublings);

    int getFactor() const noexcept              { return 1 << stages.size(); }

    /** The delay of low sounds, in samples. */
    double getLatency() const noexcept;

    void prepare (int numChannels, int maxSamples);

    /** How many numbers the filters of one voice remember, for the prepared channels. All zero is silence. */
    size_t getStateSize() const noexcept        { return stateSize * channels.size(); }

    /** Returns the longer block, to be changed in place. */
    float* const* processUp (const float* const* input, int numChannels, int numSamples, float* state) noexcept;

    /** Writes what became of that block. */
    void processDown (float* const* output, int numChannels, int numSamples, float* state) noexcept;

private:
    /** Two branches of allpasses, whose outputs are the even and the odd samples. */
    struct HalfBand
    {
        HalfBand (float transitionWidth, float stopBandDecibels);

        /** Either branch of one sample. */
        float direct (float input, float* state) const noexcept;
        float delayed (float input, float* state) const noexcept;

        /** In samples of the lower rate. */
        double getLatency() const noexcept;

        std::vector<float> coefficients;
        size_t numDirect;
    };

    struct Stage
    {
        explicit Stage (int index);

        HalfBand up, down;
        size_t upState = 0, downState = 0;      // where they begin in the state of a channel
        juce::AudioBuffer<float> buffer;
    };

    std::vector<Stage> stages;
    size_t stateSize = 0;                       // of one channel
    std::vector<float*> channels;
};

} // namespace orva
