#pragma once

#include <vector>
#include "core/data/LookupTableProcessor.h"
#include "core/data/WaveformBroadcaster.h"
#include "core/effects/VoiceEffectProcessor.h"
#include "core/modulation/RangeRamp.h"
#include "dsp/Oversampler.h"
#include "dsp/filters/FilterBank.h"
#include "dsp/shapers/ShaperSet.h"
#include "dsp/shapers/TableShapers.h"

namespace orva
{

/** Bends each voice for itself along a curve, as hard as modulators say. */
class PolyshapeFX : public VoiceEffectProcessor,
                    public WaveformBroadcaster,
                    public LookupTableProcessor
{
public:
    enum Parameters
    {
        Drive = 0,          // dB
        Mode,               // see ShapeMode
        Oversampling,       // four times
        Bias
    };

    enum ShapeMode
    {
        Linear = 1,
        Atan,
        Sin = 4,
        Asinh,
        TanCos = 9,
        Chebichev1,
        Chebichev2,
        Chebichev3,
        Curve = 32,
        AsymetricalCurve
    };

    enum ChainIndex
    {
        DriveChain = 0
    };

    PolyshapeFX (MainController*, const juce::String& id, int numVoices);

    juce::Identifier getType() const override       { return "PolyshapeFX"; }
    juce::String getDescription() const override    { return "A polyphonic wave shaper."; }

    bool producesTail() const override              { return false; }
    void clearTail() override;
    void endRest() override;
    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void startVoice (int voiceIndex, const OrvaEvent&) override;
    void computeMonoChainValues (int startSample, int numSamples) override;
    void processVoiceBlock (int voiceIndex, juce::AudioBuffer<float>&, int startSample, int numSamples) override;
    void processSubBlock (juce::AudioBuffer<float>&, int, int) override     {}

    int getNumTables() const override               { return 2; }
    Table* getTable (int index) const override;
    WaveformValues getWaveformTableValues (int displayIndex) override;

private:
    static const Attribute attributes[];

    /** Settings that can't glide: all voices fade out and in around a change. */
    struct Path
    {
        int mode = Linear;
        bool isOversampled = false;

        bool operator== (const Path&) const = default;
    };

    void attributeChanged (int) override            { waveformHasChanged(); }
    struct Voice
    {
        std::vector<float> oversampler;         // what its filters remember
        float restingLevel = 0.0f;              // what the curve makes of silence
        bool isSettled = false;
        bool isOffsetFiltered = false;          // until it ends, since a filter that stops clicks
    };

    void settleVoices() noexcept;
    float settle (Voice&, std::array<float, 2> input, int startSample, int numSamples) noexcept;
    void bend (Voice*, float* const* samples, int startSample, int numSamples) noexcept;

    Relaxed<float> drive { 0.0f }, bias { 0.0f };
    Relaxed<int> mode { Linear };
    Relaxed<bool> oversampling { false };

    ShaperSet shapers;
    PolytableShaper& curve;
    PolytableAsymetricalShaper& asymetricalCurve;
    std::array<float, 512> displayValues {}, unusedValues {};       // message thread

    // Audio thread
    Path path;
    RangeRamp driveRamp { 1.0f }, biasRamp, pathFade { 1.0f };
    Oversampler oversampler { 2 };
    FilterBank offsetFilters;
    std::vector<Voice> voices;
};

} // namespace orva
