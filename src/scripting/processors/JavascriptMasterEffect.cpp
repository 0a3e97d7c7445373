#include "scripting/processors/JavascriptMasterEffect.h"
#include "core/controller/MainController.h"
#include "core/logging/DebugLogger.h"

namespace orva
{

JavascriptMasterEffect::JavascriptMasterEffect (MainController* c, const juce::String& id)
    : ScriptedModule (c, { { "onInit" }, { "prepareToPlay", "sampleRate blockSize" }, { "processBlock", "channels" }, { "onControl", "number value" } }, id)
{
    editorStateIds.add ("externalPopupShown");
    modChains.finalise();
    getMatrix().setConnectionLimit (maxChannels);
    rebuildChannels();
}

JavascriptMasterEffect::~JavascriptMasterEffect()
{
    releaseScript();
}

void JavascriptMasterEffect::registerApiClasses (OrvaJavascriptEngine& script)
{
    registerEffectClasses (script);
}

//==============================================================================
void JavascriptMasterEffect::prepareToPlay (double newSampleRate, int samplesPerBlock)
{
    ScriptedModule::prepareToPlay (newSampleRate, samplesPerBlock);
    rebuildChannels();
}

/** A script may have damaged the array of channels that it is given. */
void JavascriptMasterEffect::afterCompilation()
{
    rebuildChannels();
    ScriptedModule::afterCompilation();
}

void JavascriptMasterEffect::clearTail()
{
    ++numSilences;
    withActiveNetwork ([] (ScriptNetwork& network) { network.reset(); });
}

/** The notes that a graph plays go on: it hears their ends also while the effect is off. */
void JavascriptMasterEffect::forgetInput()
{
    ++numSilences;
    withActiveNetwork ([] (ScriptNetwork& network) { network.forgetInput(); });
}

void JavascriptMasterEffect::prepareNetwork (ScriptNetwork& network)
{
    network.setNumChannels (channels.getInstalled()->block.getNumChannels());
    ScriptedModule::prepareNetwork (network);
}

void JavascriptMasterEffect::routingChanged()
{
    rebuildChannels();

    if (! isStereo())
        setSoftBypass (isOff(), false);     // a fade that has begun wouldn't end

    for (auto& network : getNetworks())
        network->setNumChannels (channels.getInstalled()->block.getNumChannels());
}

void JavascriptMasterEffect::rebuildChannels()
{
    const auto& matrix = getMatrix();
    std::vector<int> sources;

    for (int i = 0; i < matrix.getNumSourceChannels(); ++i)
        if (juce::isPositiveAndBelow (matrix.getConnection (i), matrix.getNumDestinationChannels()))
            sources.push_back (i);

    const auto numChannels = static_cast<int> (sources.size());
    channels.install (std::make_unique<Channels> (Channels { std::move (sources), ScriptAudioBlock (numChannels, juce::jmax (0, getLargestBlockSize())) }));
}

bool JavascriptMasterEffect::isStereo() const
{
    const auto* present = channels.getInstalled();
    return present != nullptr && present->sources.size() == 2;
}

/** Only a stereo pair can fade. */
void JavascriptMasterEffect::setSoftBypass (bool shouldBeSoftBypassed, bool useRamp)
{
    MasterEffectProcessor::setSoftBypass (shouldBeSoftBypassed, useRamp && isStereo());
}

//==============================================================================
void JavascriptMasterEffect::skipBlock (int numSamples)
{
    withActiveNetwork ([&] (ScriptNetwork& network) { network.skip ({ nullptr, 0, numSamples, ScriptNetwork::allVoices, parentEventBuffer }); });
}

void JavascriptMasterEffect::renderMasterBuffer (juce::AudioBuffer<float>& buffer)
{
    const AudioSlot<Channels>::Reader present (channels);

    if (present->sources.size() == 2)
        return MasterEffectProcessor::renderMasterBuffer (buffer);

    if (getSoftBypassState() == SoftBypassState::Bypassed || present->sources.empty() || present->sources.back() >= buffer.getNumChannels())
        return;

    std::array<float*, maxChannels> samples;

    for (size_t i = 0; i < present->sources.size(); ++i)
        samples[i] = buffer.getWritePointer (present->sources[i]);

    processChannels (*present, samples.data(), buffer.getNumSamples());
    updateMeters (buffer);
}

void JavascriptMasterEffect::processStereo (juce::AudioBuffer<float>& buffer, int startSample, int numSamples)
{
    const AudioSlot<Channels>::Reader present (channels);
    float* const samples[] { buffer.getWritePointer (0, startSample), buffer.getWritePointer (1, startSample) };

    if (present->sources.size() == 2)
        processChannels (*present, samples, numSamples);
}

void JavascriptMasterEffect::processChannels (Channels& present, float* const* samples, int numSamples)
{
    const auto numChannels = present.block.getNumChannels();

    const auto isRenderedByNetwork = withActiveNetwork ([&] (ScriptNetwork& network)
    {
        network.processForModule ({ samples, numChannels, numSamples, ScriptNetwork::allVoices, parentEventBuffer });
    });

    if (isRenderedByNetwork || hasError())
        return;

    withEngine ([&] (OrvaJavascriptEngine& script)
    {
        if (! script.isCallbackDefined (processBlock))
            return;

        for (int i = 0; i < numChannels; ++i)
            getMainController()->getDebugLogger().checkSampleData (this, DebugLogger::Location::ScriptFXRendering, i % 2 == 0, samples[i], numSamples);

        present.block.process (samples, numSamples, [&]
        {
            runCallback (processBlock, { &present.block.getChannels(), 1 });
            return ! hasError();
        });
    });
}

} // namespace orva
