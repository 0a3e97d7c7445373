#pragma once

#include "nodes/algorithm/OrvaDspBase.h"
#include "nodes/core/OscData.h"

namespace scriptnode::core
{

/** A sine whose phase is moved by the first channel, which it replaces. Notes set its pitch. Always has a state for each voice. */
class fm : public OrvaDspBase
{
public:
    static constexpr bool isPolyphonic = true;

    void setFrequency (double hertz);

    /** 0 to 1. */
    void setModulatorGain (double value);
    void setFreqMultiplier (double ratio);

    void createParameters (ParameterList&) override;

    void prepare (const PrepareSpecs&);
    void reset() noexcept;
    void forgetInput() noexcept {}
    void handleOrvaEvent (const OrvaEvent&);
    void process (ProcessData& block) noexcept                 { if (block.numChannels > 0) render (block.getChannel (0)); }

private:
    struct Voice : OscData
    {
        double frequency = 20.0, modulatorGain = 0.0;
    };

    void render (std::span<float> samples) noexcept;

    double sampleRate = 0.0;
    int hostFactor = 1;
    VoiceData<Voice, numPolyVoices> voices;
    juce::SharedResourcePointer<SineTable> table;
};

} // namespace scriptnode::core
