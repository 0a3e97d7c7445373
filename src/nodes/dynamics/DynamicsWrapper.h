#pragma once

#include "dsp/dynamics/SimpleComp.h"
#include "dsp/dynamics/SimpleGate.h"
#include "dsp/dynamics/SimpleLimit.h"
#include "nodes/algorithm/OrvaDspBase.h"

namespace scriptnode::dynamics
{

/** A gate, compressor or limiter for the first two channels, which hear each other. Sample by sample, more than two pass. Sends how much it takes
    away, from 0 to 1. */
template <typename Processor>
class dynamics_wrapper : public OrvaDspBase
{
public:
    static constexpr bool isModulationSource = true;

    void setThreshold (double decibels) noexcept       { processor.setThresh (decibels); }

    /** Both in milliseconds. */
    void setAttack (double milliseconds) noexcept      { processor.setAttack (milliseconds); }
    void setRelease (double milliseconds) noexcept     { processor.setRelease (milliseconds); }

    /** 4 for 4:1. Only compressors have one. */
    void setRatio (double ratio) noexcept
    {
        if constexpr (std::is_same_v<Processor, chunkware_simple::SimpleComp>)
            processor.setRatio (ratio != 0.0 ? 1.0 / ratio : 1.0);
    }

    void createParameters (ParameterList&) override;
    int getExtraHeight() const override                { return 30; }

    void prepare (const PrepareSpecs& specs)
    {
        processor.setSampleRate (specs.sampleRate);
        processor.setAttack (processor.getAttack());    // a limiter looks ahead for as long
        isInFrames = specs.isInFrames;
    }

    size_t getNumBytesFor (const PrepareSpecs& specs) const noexcept
    {
        if constexpr (requires { Processor::getNumBytesAt (specs.sampleRate); })
            return Processor::getNumBytesAt (specs.sampleRate);

        return 0;
    }

    void reset() noexcept                              { processor.initRuntime(); }
    void process (ProcessData&) noexcept;

    bool checkModulationValue (double& value) noexcept
    {
        value = juce::jlimit (0.0, 1.0, 1.0 - processor.getCurrentGain());
        return true;
    }

private:
    Processor processor;
    bool isInFrames = false;
};

} // namespace scriptnode::dynamics
