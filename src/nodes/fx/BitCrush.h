#pragma once

#include "nodes/algorithm/OrvaDspBase.h"

namespace scriptnode::fx
{

/** Moves each sample to the middle of its step. Silence becomes half a step below 0. */
template <int NV>
class bitcrush_impl : public OrvaDspBase
{
public:
    static constexpr bool isPolyphonic = NV > 1;

    /** 1 to 16; needn't be whole. */
    void setBitDepth (double bits);

    void createParameters (ParameterList&) override;

    void prepare (const PrepareSpecs& specs)    { stepsPerUnit.prepare (specs); }
    void process (ProcessData&) noexcept;

private:
    VoiceData<float, NV> stepsPerUnit { 65536.0f };
};

} // namespace scriptnode::fx
