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

    /** Where the next call of calculateBlock writes to. Who asks for the depths, too, fills them with 1, and is told how much of the
        modulation there is: 0 while it is off, less than 1 while it fades in, and for waves, which move around a middle, all that
        makes them smaller. */
    void setCalculationTarget (float* values, float* depths = nullptr) noexcept
    {
        blockValues = values;
        blockDepths = depths;
    }

    /** Combines the values just calculated, with intensity and direction, into the same range of the destination. */
    void applyValuesToBuffer (float* destination, int startValue, int numValues) noexcept;

    /** Intensity changes take 50 ms from now on. */
    virtual void prepareToModulate (double sampleRate, int samplesPerBlock);

    /** False until the module is prepared. */
    virtual bool isInitialised();

    double getControlRate() const noexcept            { return controlRate; }

    /** Nothing of it is heard any more, or not yet. */
    bool isFadedOut() const noexcept                  { return bypassRamp.getCurrent() == 0.0f; }

    /** The next values have the full intensity, or none if it is bypassed. True when that is another one than before. */
    bool skipFade();

protected:
    /** True for modulations of single voices, which are rendered one after the other: all of them hear the intensity of the block's beginning. */
    virtual bool keepsIntensityInBlocks() const noexcept     { return false; }

    /** Null when nobody asks. */
    float* getCalculatedDepths() const noexcept       { return blockDepths; }

    /** The intensity of waves is their depth. That of others is a range, which belongs to their values. */
    virtual bool isWave() const noexcept              { return false; }

private:
    void applyIntensity (float* values, float* depths, int numValues) noexcept;

    float* blockValues = nullptr;
    float* blockDepths = nullptr;
    double controlRate = 0.0;

    // Audio thread
    LinearRamp<float> intensityRamp, bypassRamp { 1.0f };       // the second one ends at 0
    int rampLength = 0;
};

} // namespace orva
