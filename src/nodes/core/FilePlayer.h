#pragma once

#include "nodes/algorithm/AudioFileNodeBase.h"

namespace scriptnode::core
{

/** Adds an audio file to the signal, again and again, at its own speed. */
class file_player : public AudioFileNodeBase
{
public:
    int getExtraWidth() const override                     { return 256; }
    int getExtraHeight() const override                    { return 100; }

    void prepare (const PrepareSpecs& specs)               { sampleRate = specs.sampleRate; }
    void reset() noexcept                                  { position = 0.0; }
    void forgetInput() noexcept                            {}
    void process (ProcessData&) noexcept;
    void processFrame (float* frame, int numChannels) noexcept;

private:
    double sampleRate = 44100.0, position = 0.0;           // in samples of the file
};

} // namespace scriptnode::core
