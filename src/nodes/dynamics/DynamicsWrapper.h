#pragma once

#include "dsp/dynamics/SimpleComp.h"
#include "dsp/dynamics/SimpleGate.h"
#include "dsp/dynamics/SimpleLimit.h"
#include "nodes/algorithm/OrvaDspBase.h"

namespace scriptnode::dynamics
{

/** A gate, compressor or limiter for the first two channels, which hear each other. Sample by sample, more than two pass. Sends how much it takes
    away, from 0 to 1. */
template <typename Processor, int NV = 1>
class dynamics_wrapper : public OrvaDspBase
{
public:
    static constexpr bool isPolyphonic = NV > 1;
    static constexpr bool isModulationSource = true;

    void setThreshold (double decibels) noexcept       { processors.change ([=] (auto& p) { p.setThresh (decibels); }); }

    /** Both in milliseconds. */
    void setAttack (double milliseconds) noexcept      { processors.change ([=] (auto& p) { p.setAttack (milliseconds); }); }
    void setRelease (double milliseconds) noexcept     { processors.change ([=] (auto& p) { p.setRelease (milliseconds); }); }

    /** 4 for 4:1. Only compressors have one. */
    void setRatio (double ratio) noexcept
    {
        if constexpr (std::is_same_v<Processor, chunkware_simple::SimpleComp>)
            processors.change ([slope = ratio != 0.0 ? 1.0 / ratio : 1.0] (auto& p) { p.setRatio (slope); });
    }

    void createParameters (ParameterList&) override;
    int getExtraHeight() const override                { return 30; }

    void prepare (const PrepareSpecs& specs)
    {
        processors.prepare (specs);
        isInFrames = specs.isInFrames;

        for (auto& processor : processors.getAll())
        {
            processor.setSampleRate (specs.sampleRate);
            processor.setAttack (processor.getAttack());    // a limiter looks ahead for as long
        }
    }

    size_t getNumBytesFor (const PrepareSpecs& specs) const noexcept
    {
        if constexpr (requires { Processor::getNumBytesAt (specs.sampleRate); })
            return Processor::getNumBytesAt (specs.sampleRate);

        return 0;
    }

    void reset() noexcept                              { processors.change ([] (auto& p) { p.initRuntime(); }); }
    void process (ProcessData&) noexcept;

    int getLatency() const noexcept
    {
        if constexpr (requires (Processor p) { p.getLatency(); })
            return processors.get().getLatency();

        return 0;
    }

    bool checkModulationValue (double& value) noexcept
    {
        value = juce::jlimit (0.0, 1.0, 1.0 - processors.get().getCurrentGain());
        return true;
    }

private:
    VoiceData<Processor, NV> processors;
    bool isInFrames = false;
};

} // namespace scriptnode::dynamics
