#pragma once

#include "nodes/algorithm/OrvaDspBase.h"

namespace scriptnode::core
{

/** Sends the highest level of each block and leaves the signal as it is. */
class peak : public OrvaDspBase
{
public:
    static constexpr bool isModulationSource = true;

    void createParameters (ParameterList&) override {}
    int getExtraHeight() const override                { return 60; }

    void reset() noexcept                              { level = 0.0; }
    void process (ProcessData& block) noexcept         { level = block.getPeak(); }

    bool checkModulationValue (double& value) noexcept
    {
        value = level;
        return true;
    }

private:
    double level = 0.0;
};

} // namespace scriptnode::core
