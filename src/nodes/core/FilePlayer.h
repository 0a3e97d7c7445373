#pragma once

#include "nodes/algorithm/AudioFileNodeBase.h"

namespace scriptnode::core
{

/** Adds an audio file to the signal, again and again, at its own speed. Each voice begins at the start of the file. */
template <int NV>
class file_player_impl : public AudioFileNodeBase
{
public:
    static constexpr bool isPolyphonic = NV > 1;

    int getExtraWidth() const override                     { return 256; }
    int getExtraHeight() const override                    { return 100; }

    void prepare (const PrepareSpecs&);
    void reset() noexcept                                  { positions.set (0.0); }
    void forgetInput() noexcept                            {}
    void process (ProcessData&) noexcept;
    void skip (double numSamples) noexcept;

private:
    double sampleRate = 44100.0;
    VoiceData<double, NV> positions;                       // in samples of the file
};

} // namespace scriptnode::core
