#pragma once

#include "dsp/convolution/Convolution.h"
#include "nodes/algorithm/AudioFileNodeBase.h"

namespace scriptnode::filters
{

/** Convolves all channels with an audio file, whose channels are taken in turn. Without a file there is silence. */
class convolution : public AudioFileNodeBase
{
public:
    int getExtraWidth() const override     { return 256; }
    int getExtraHeight() const override    { return 100; }

    void prepare (const PrepareSpecs&);
    void reset() noexcept                  { convolver.reset(); }
    void process (ProcessData& block) noexcept    { convolver.process (block.data, block.numChannels, block.size); }

private:
    std::function<void()> prepareAudioData (const AudioData::Ptr&) override;
    void buildImpulse();

    // The file and the specs change on different threads: whoever comes second builds from both
    juce::CriticalSection buildLock;
    AudioData::Ptr recording;
    PrepareSpecs specs;

    Convolution convolver;
};

} // namespace scriptnode::filters
