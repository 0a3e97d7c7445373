#include "modules/effects/AnalyserEffect.h"

namespace orva
{

const Attribute AnalyserEffect::attributes[]
{
    Attribute { BufferSize, "BufferSize", 1.0f, attribute::custom<AnalyserEffect> ([] (auto& m) { return (float) m.ringBuffer.getSize(); },
                                                                                   [] (auto& m, float size) { m.ringBuffer.setSize ((int) juce::jlimit (0.0f, 65536.0f, size)); }) }
        .described ("BufferSize", "The buffer size of the internal ring buffer."),
    Attribute { PreviewType, "PreviewType", 1.0f, attribute::number<&AnalyserEffect::previewType> }
        .described ("PreviewType", "The index of the visualisation type.")
};

AnalyserEffect::AnalyserEffect (MainController* controller, const juce::String& id) : MasterEffectProcessor (controller, id)
{
    addAttributes (attributes);
    modChains.finalise();
    ringBuffer.setSize (8192);
}

void AnalyserEffect::processStereo (juce::AudioBuffer<float>& buffer, int startSample, int numSamples)
{
    ringBuffer.write (buffer.getReadPointer (0, startSample), buffer.getReadPointer (1, startSample), numSamples);
}

} // namespace orva
