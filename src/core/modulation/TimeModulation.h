#pragma once

#include "core/modulation/LinearRamp.h"
#include "core/modulation/Modulation.h"

namespace orva
{

/** A modulation that computes blocks of values at the control rate: one for each 8 audio samples. */
class TimeModulation : public virtual Modulation
{
public:
    static constexpr int samplesPerValue = 8;

    TimeModulation() noexcept : Modulation (GainMode) {}

    /** Writes raw values to getCalculatedValues() [start ... start + number). Both count control values. */
    virtual void calculateBlock (int startValue, int numValues) = 0;

    /** Only valid inside calculateBlock and until its values are applied. */
    virtual float* getCalculatedValues()              { return blockValues; }

    /** Where the next call of calculateBlock writes to. */
    void setCalculationTarget (float* values) noexcept    { blockValues = values; }

    /** Combines the values just calculated, with intensity and direction, into the same range of the destination. */
    void applyValuesToBuffer (float* destination, int startValue, int numValues) noexcept;

    /** Intensity changes take 50 ms from now on. */
    virtual void prepareToModulate (double sampleRate, int samplesPerBlock);

    /** False until the module is prepared. */
    virtual bool isInitialised();

    double getControlRate() const noexcept            { return controlRate; }

    /** Nothing of it is heard any more, or not yet. */
    bool isFadedOut() const noexcept                  { return intensityRamp.getCurrent() == 0.0f; }

    /** The next values have the full intensity, or none if it is bypassed. */
    void skipFade()                                   { intensityRamp.jumpTo (getWantedIntensity()); }

protected:
    /** For modulations whose intensity changes at once. */
    void disableIntensityRamp() noexcept              { intensityRampLength = 0; }

private:
    float getWantedIntensity();
    void applyIntensity (float* values, int numValues) noexcept;

    float* blockValues = nullptr;
    double controlRate = 0.0;

    LinearRamp<float> intensityRamp;    // follows the intensity, audio thread only
    int intensityRampLength = 0;
};

} // namespace orva
