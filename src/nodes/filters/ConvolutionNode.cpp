#include "nodes/filters/ConvolutionNode.h"
#include "dsp/convolution/ImpulseResponse.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/filters/FiltersNodes.h"

namespace scriptnode::filters
{

void convolution::prepare (const PrepareSpecs& newSpecs)
{
    const juce::ScopedLock oneBuild (buildLock);
    specs = newSpecs;
    convolver.prepare (specs.sampleRate);
    buildImpulse();
    convolver.skipFades();      // nothing sounds meanwhile
}

std::function<void()> convolution::prepareAudioData (const AudioData::Ptr& data)
{
    const juce::ScopedLock oneBuild (buildLock);
    recording = data;
    buildImpulse();
    return {};    // the convolver takes it over by itself
}

void convolution::buildImpulse()
{
    if (recording == nullptr || specs.sampleRate <= 0.0)
        return;

    std::vector<const float*> channels;

    for (size_t i = 0; i < recording->channels.size(); ++i)
        channels.push_back (recording->getReadPointer (i));

    juce::AudioBuffer<float> impulse;

    if (! channels.empty())
    {
        const juce::AudioBuffer<float> range (const_cast<float* const*> (channels.data()), static_cast<int> (channels.size()), recording->getNumSamples());
        makeImpulse (range, {}, recording->sampleRate, { specs.sampleRate }, impulse);
    }

    Convolution::Settings settings;
    settings.numChannels = specs.numChannels;
    settings.blockSize = specs.blockSize;
    settings.useBackgroundThread = true;
    convolver.setImpulse (impulse, settings);
}

NodeForms getConvolution()    { return makeForms<convolution>(); }

} // namespace scriptnode::filters
