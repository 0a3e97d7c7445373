#pragma once

#include "dsp/Oversampler.h"
#include "nodes/containers/SerialNode.h"

namespace scriptnode
{

/** Runs its children at N times the sample rate. When it is bypassed, and inside others that raise the rate too far, they run at the
    rate of the container.

    The delay of the filters isn't reported. */
template <int N>
class OversampleNode : public ConvertingNode
{
public:
    OversampleNode (DspNetwork&, const juce::ValueTree&);

    PrepareSpecs getChildSpecs (PrepareSpecs specs) const override
    {
        specs.blockSize *= N;
        specs.sampleRate *= N;
        specs.isInFrames = false;
        return specs;
    }

    void prepare (const PrepareSpecs&) override;
    size_t getNumBytesFor (const PrepareSpecs&) const override;

private:
    void processConverted (ProcessData&) override;
    void forgetOwnInput() override;
    bool convertsBlocks (const PrepareSpecs&) const override;

    Oversampler oversampler;
    std::vector<float> filterStates;            // of each voice
};

} // namespace scriptnode
