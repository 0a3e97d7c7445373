#pragma once

#include "nodes/algorithm/OrvaDspBase.h"

namespace scriptnode::fx
{

/** Lowers the sample rate: repeats one sample for a number of others. */
template <int NV>
class sampleandhold_impl : public OrvaDspBase
{
public:
    static constexpr bool isPolyphonic = NV > 1;

    /** How many samples are replaced by the one before them, at 44.1 and 48 kHz. */
    void setFactor (double value);

    void createParameters (ParameterList&) override;

    void prepare (const PrepareSpecs& specs)                       { voices.prepare (specs); hostFactor = specs.hostFactor; }
    void reset() noexcept;
    void process (ProcessData&) noexcept;

private:
    struct Voice
    {
        int factor = 1, numLeft = 0;
        std::array<float, maxChannels> held {};
    };

    VoiceData<Voice, NV> voices;
    int hostFactor = 1;
};

} // namespace scriptnode::fx
