#pragma once

#include <memory>
#include "base/threads/Relaxed.h"
#include "core/modulation/PlotBuffer.h"

namespace orva
{

class Processor;

/** Base of all sources of modulation: a mode, an intensity and a direction.

    A raw value v from 0 to 1 contributes, with intensity I and bipolar or not:
    - GainMode: the factor v * I + 1 - I; the factors of a chain multiply.
    - PitchMode: (2v - 1) * I or v * I octaves; they add up, and the chain gives the frequency ratio.
    - PanMode: the same as an offset; they add up, and the chain gives the sum. */
class Modulation
{
public:
    enum Mode
    {
        GainMode = 0,
        PitchMode,
        PanMode
    };

    /** The most-derived class passes the mode, since this is a virtual base. */
    explicit Modulation (Mode) noexcept;
    virtual ~Modulation() = default;

    Mode getMode() const noexcept             { return mode; }

    float getIntensity() const noexcept       { return intensity; }
    void setIntensity (float newValue);

    bool isBipolar() const noexcept           { return bipolar; }
    void setBipolar (bool shouldBe);

    virtual Processor* getProcessor() = 0;

    /** Plots follow the voice that was started last. */
    virtual bool isCurrentVoiceLastStarted() const    { return true; }

    /** The contribution of a raw value to the chain: a factor in GainMode, else octaves or an offset. */
    float getContribution (float rawValue) const noexcept;

    /** The raw value that changes nothing: full volume, or the middle of what moves both ways. */
    float getNeutralRawValue() const noexcept { return mode == GainMode ? 1.0f : bipolar ? 0.5f : 0.0f; }

    /** The value of a chain without any modulation: 0 in PanMode, else 1. */
    static constexpr float getNeutralValue (Mode m) noexcept    { return m == PanMode ? 0.0f : 1.0f; }
    float getNeutralValue() const noexcept    { return getNeutralValue (mode); }

    //==============================================================================
    /** Message thread: the values go to this plot from now on, or to none. */
    void setPlotter (std::shared_ptr<PlotBuffer>);
    bool hasPlotter() const noexcept          { return plotted; }

    /** Audio thread. */
    void plot (const float* values, int numValues) noexcept;

private:
    const Mode mode;
    Relaxed<float> intensity;
    Relaxed<bool> bipolar, plotted { false };

    juce::SpinLock plotterLock;
    std::shared_ptr<PlotBuffer> plotter;

    JUCE_DECLARE_NON_COPYABLE (Modulation)
};

} // namespace orva
