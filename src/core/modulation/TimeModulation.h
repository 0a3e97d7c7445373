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
        modulation there is: 0 while it is off, less than 1 while it fades in or something turns it down. The intensity is no part of
        that: it is a range, which belongs to the values. */
    void setCalculationTarget (float* values, float* depths = nullptr) noexcept
    {
        blockValues = values;
        blockDepths = depths;
    }

    /** Combines the values just calculated, with intensity and direction, into the same range of the destination. */
    void applyValuesToBuffer (float* destination, int startValue, int numValues) noexcept;

    /** Intensity changes and bypasses take 50 ms from now on. */
    virtual void prepareToModulate (double sampleRate, int samplesPerBlock);

    /** False until the module is prepared. */
    virtual bool isInitialised();

    double getControlRate() const noexcept            { return controlRate; }

    /** Nothing of it is heard any more, or not yet. */
    bool isFadedOut() const noexcept                  { return bypassRamp.getCurrent() == 0.0f; }

    /** The next values have the full intensity, or none if it is bypassed. */
    void skipFade();

    /** The next values have none of it yet. */
    void fadeIn() noexcept                            { bypassRamp.jumpTo (0.0f); }

    /** The next values have the full intensity. True when it is another one than before. */
    bool takeIntensity() noexcept;

protected:
    /** True for modulations of single voices: these are rendered one after the other and shall hear a change together, so their chain
        calls `takeIntensity`, and leaves them out while they are bypassed. */
    virtual bool waitsForChain() const noexcept       { return false; }

    void setIntensityGlide (double seconds) noexcept  { rampLength = static_cast<int> (controlRate * seconds); }

    /** Null when nobody asks. */
    float* getCalculatedDepths() const noexcept       { return blockDepths; }

private:
    void applyIntensity (float* values, float* depths, int numValues) noexcept;

    float* blockValues = nullptr;
    float* blockDepths = nullptr;
    double controlRate = 0.0;

    // Audio thread
    LinearRamp<float> intensityRamp, bypassRamp { 1.0f };       // from 1 to 0 while a bypass fades the modulation out
    int rampLength = 0;
};

} // namespace orva
