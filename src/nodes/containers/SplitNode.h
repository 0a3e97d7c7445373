#pragma once

#include "nodes/algorithm/BypassRamp.h"
#include "nodes/containers/SerialNode.h"

namespace scriptnode
{

/** Gives each child the same input and adds what they make of it. A child that is bypassed adds nothing; in place of the first one comes
    the input. Sample by sample, each of them adds the input. */
class SplitNode : public ParallelNode
{
public:
    SplitNode (DspNetwork&, const juce::ValueTree&);

    void prepare (const PrepareSpecs&) override;
    size_t getNumBytesFor (const PrepareSpecs&) const override;
    void reset() override;
    void process (ProcessData&) override;

private:
    /** How loud the first children are while they fade; the others come and go at once. */
    struct Fades
    {
        std::array<float, 16> gains;
        bool hasBegun = false;
    };

    void propertyChanged (const juce::Identifier&, const juce::var&) override;
    void addChildren (ProcessData&);

    BypassRamp bypass;
    VoiceData<Fades, numPolyVoices> fades;
    float step = 1.0f;
    bool isInFrames = false;
    juce::AudioBuffer<float> input, copy;
};

} // namespace scriptnode
