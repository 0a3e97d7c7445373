#pragma once

#include <vector>
#include "core/data/LookupTableProcessor.h"
#include "core/data/WaveformBroadcaster.h"
#include "core/effects/MasterEffectProcessor.h"
#include "core/modulation/LinearRamp.h"
#include "dsp/DelayLine.h"
#include "dsp/Oversampler.h"
#include "dsp/dynamics/SimpleLimit.h"
#include "dsp/filters/MultiChannelFilter.h"
#include "dsp/filters/StaticBiquadSubType.h"
#include "dsp/shapers/InternalSaturator.h"
#include "dsp/shapers/ShaperSet.h"
#include "dsp/shapers/TableShapers.h"

namespace orva
{

/** Bends the signal along a curve, between filters, and mixes it with the dry one. */
class ShapeFX : public MasterEffectProcessor,
                public WaveformBroadcaster,
                public LookupTableProcessor
{
public:
    enum Parameters
    {
        BiasLeft = 0,
        BiasRight,
        HighPass,           // Hz
        LowPass,            // Hz
        Mode,               // see ShapeMode
        Oversampling,       // 1, 2, 4, 8 or 16 times
        Gain,               // dB
        Reduce,             // bits
        Autogain,           // keeps the loudness
        LimitInput,
        Drive,              // only kept
        Mix,                // 0 ... 1
        BypassFilters
    };

    enum ShapeMode
    {
        Linear = 1,
        Atan,
        Tanh,
        Sin,
        Asinh,
        Saturate,
        Square,
        SquareRoot,
        Curve = 32
    };

    ShapeFX (MainController*, const juce::String& id);
    ~ShapeFX() override;

    juce::Identifier getType() const override       { return "ShapeFX"; }
    juce::String getDescription() const override    { return "A general purpose waveshaper effect. "; }

    bool producesTail() const override              { return false; }
    void clearTail() override;
    void endRest() override;
    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void processStereo (juce::AudioBuffer<float>&, int startSample, int numSamples) override;

    Table* getTable (int) const override            { return &curve.getTable(); }
    WaveformValues getWaveformTableValues (int displayIndex) override;

private:
    static const Attribute attributes[];

    class CurveListener;

    /** Settings that can't glide: the wet sound fades out and in around a change. */
    struct Path
    {
        int mode = Linear, numDoublings = 0;
        bool hasFilters = true, isLimited = true;

        bool operator== (const Path&) const = default;
    };

    void attributeChanged (int index) override;
    void updateAutogain() noexcept;
    Path getWantedPath() const noexcept;
    void takePath (const Path&) noexcept;
    void settleWet() noexcept;
    void processWet (float* const* wet, int numSamples) noexcept;
    void shapeWet (float* const* wet, int numSamples) noexcept;
    void processCurve (float* const* wet, int numSamples) noexcept;
    void reduceBits (float* const* samples, int numSamples) const noexcept;

    using Filter = MultiChannelFilter<StaticBiquadSubType>;
    static constexpr int chunkSize = 64;

    Relaxed<float> biasLeft { 0.0f }, biasRight { 0.0f }, highPass { 20.0f }, lowPass { 20000.0f }, gain { 0.0f }, reduce { 0.0f }, drive { 0.0f }, mix { 1.0f };
    Relaxed<int> mode { Linear }, oversampling { 1 };
    Relaxed<bool> autogain { true }, limitInput { true }, bypassFilters { false };
    Relaxed<float> autogainFactor { 1.0f };

    ShaperSet shapers;
    TableShaper& curve;
    InternalSaturator& saturator;
    std::unique_ptr<CurveListener> curveListener;
    std::array<float, 512> displayValues {}, unusedValues {};      // message thread

    // Audio thread
    Path path;
    LinearRamp<float> pathFade { 1.0f }, mixRamp { 1.0f }, gainRamp, autogainRamp;      // the last two in dB
    std::array<LinearRamp<float>, 2> biasRamps;
    std::array<float, 2> restingLevels {};          // what the curve makes of silence
    Filter highPassFilter, lowPassFilter, offsetFilter;
    chunkware_simple::SimpleLimit limiter;
    std::vector<std::unique_ptr<Oversampler>> oversamplers;     // for one doubling and more
    std::vector<float> oversamplerState;
    std::array<DelayLine<1024, juce::DummyCriticalSection>, 2> dryLines;
    juce::AudioBuffer<float> wetBuffer { 2, 0 };
};

} // namespace orva
