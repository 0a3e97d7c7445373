#pragma once

#include "dsp/AnalyserRingBuffer.h"
#include "nodes/algorithm/OrvaDspBase.h"

namespace scriptnode::analyse
{

/** A recorded signal, for displays. */
class AnalyserDataProvider
{
public:
    virtual ~AnalyserDataProvider() = default;

    virtual double getSampleRate() const = 0;
    virtual AnalyserRingBuffer& getRingBuffer() = 0;
};

struct FFT {};
struct Oscilloscope {};

/** Records the first two channels while a display has given the buffer a size. The type says which display that is. */
template <typename Display>
class analyse_base : public OrvaDspBase,
                     public AnalyserDataProvider
{
public:
    static constexpr bool hasState = false;

    void createParameters (ParameterList&) override {}
    int getExtraWidth() const override                 { return 512; }
    int getExtraHeight() const override                { return 128; }

    double getSampleRate() const override              { return sampleRate; }
    AnalyserRingBuffer& getRingBuffer() override       { return ringBuffer; }

    void prepare (const PrepareSpecs& specs)
    {
        sampleRate = specs.sampleRate;
        voiceIndex = specs.voiceIndex;
    }

    void reset() noexcept                              { ringBuffer.clear(); }

    void process (ProcessData& block) noexcept
    {
        if (block.numChannels > 0 && (voiceIndex == nullptr || voiceIndex->isShown()))
            ringBuffer.write (block.data[0], block.data[block.numChannels > 1 ? 1 : 0], block.size);
    }

private:
    const VoiceIndex* voiceIndex = nullptr;
    Relaxed<double> sampleRate = 0.0;
    AnalyserRingBuffer ringBuffer;
};

} // namespace scriptnode::analyse
