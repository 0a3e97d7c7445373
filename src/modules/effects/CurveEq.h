#pragma once

#include "core/effects/MasterEffectProcessor.h"
#include "dsp/AnalyserRingBuffer.h"
#include "dsp/filters/MultiChannelFilter.h"
#include "dsp/filters/StaticBiquadSubType.h"

namespace orva
{

/** An equaliser with any number of bands. Its parameters repeat for each band: `band * BandOffset + parameter`.

    Listeners are told when bands come and go. */
class CurveEq : public MasterEffectProcessor
{
public:
    enum BandParameter
    {
        Gain = 0,     // dB
        Freq,
        Q,
        Enabled,
        Type,         // a mode of StaticBiquadSubType
        BandOffset    // the number of parameters of a band
    };

    CurveEq (MainController*, const juce::String& id);
    ~CurveEq() override;

    juce::Identifier getType() const override       { return "CurveEq"; }
    juce::String getDescription() const override    { return "A parametric EQ with a variable amount of filter bands."; }
    std::unique_ptr<ProcessorDocumentation> createDocumentation() const override;

    float getAttribute (int index) const override;
    void setInternalAttribute (int index, float value) override;
    juce::ValueTree exportAsValueTree() const override;
    void restoreFromValueTree (const juce::ValueTree&) override;

    bool producesTail() const override              { return false; }
    void clearTail() override;
    void endRest() override;
    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void processStereo (juce::AudioBuffer<float>&, int startSample, int numSamples) override;

    //==============================================================================
    // Not on the audio thread

    int getNumFilterBands() const;

    /** A peak at the end of the list. */
    void addFilterBand (double hertz, float gainInDecibels);
    void removeFilterBand (int index);

    /** The curve of a band without its glides; none for a band that isn't there. */
    juce::IIRCoefficients getBandCoefficients (int index) const;

    static constexpr int spectrumSize = 16384;
    void enableSpectrum (bool shouldBeEnabled);

    /** The output, recorded while the spectrum is enabled. */
    AnalyserRingBuffer& getAnalyserRingBuffer() noexcept    { return ringBuffer; }

private:
    class Band;
    using BandList = std::vector<std::unique_ptr<Band>>;

    std::unique_ptr<Band> createBand() const;

    template <typename Function>
    void changeBands (Function&&);

    template <typename Function>
    void withBand (int parameterIndex, Function&&) const;

    AnalyserRingBuffer ringBuffer;

    /** The audio thread reads the list under the audio lock; others take this one, and whoever changes it both. */
    BandList bands;
    mutable juce::SpinLock bandLock;

    juce::AudioBuffer<float> scratchBuffer;    // for a band that fades
};

} // namespace orva
