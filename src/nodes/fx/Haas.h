#pragma once

#include "dsp/DelayLine.h"
#include "nodes/algorithm/OrvaDspBase.h"

namespace scriptnode::fx
{

/** Moves a stereo signal to one side by delaying the other, up to 20 ms. */
template <int NV>
class haas_impl : public OrvaDspBase
{
public:
    static constexpr bool isPolyphonic = NV > 1;

    /** From -1 (the right channel is late) to 1 (the left one is). While it sounds, a new one is crossfaded in. */
    void setPosition (double newPosition);

    void createParameters (ParameterList&) override;

    void prepare (const PrepareSpecs&);
    size_t getNumBytesFor (const PrepareSpecs& specs) const noexcept    { return Line::getNumBytesAt (specs.sampleRate) * 2 * NV; }
    void reset() noexcept;
    void process (ProcessData&) noexcept;

private:
    using Line = DelayLine<2048, juce::DummyCriticalSection>;

    struct Voice
    {
        void setPosition (double position) noexcept;

        /** `prepare` sets all that they need. */
        void copySettingsFrom (const Voice&) noexcept {}

        bool hasSounded = false;
        Line left, right;
    };

    double position = 0.0;
    VoiceData<Voice, NV> voices;
};

} // namespace scriptnode::fx
