#pragma once

#include "nodes/algorithm/OrvaDspBase.h"

namespace scriptnode::core
{

/** Sends the highest level of each block and leaves the signal as it is. */
class peak : public OrvaDspBase
{
public:
    static constexpr bool hasState = false;
    static constexpr bool isModulationSource = true;

    void createParameters (ParameterList&) override {}
    int getExtraHeight() const override                { return 60; }

    void prepare (const PrepareSpecs& specs)           { levels.prepare (specs); }
    void reset() noexcept                              { levels.set (0.0); }
    void process (ProcessData& block) noexcept         { levels.get() = block.getPeak(); }

    bool checkModulationValue (double& value) noexcept
    {
        value = levels.get();
        return true;
    }

private:
    VoiceData<double, numPolyVoices> levels;
};

} // namespace scriptnode::core
