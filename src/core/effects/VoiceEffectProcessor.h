#pragma once

#include "core/effects/EffectProcessor.h"

namespace orva
{

/** Processes each voice for itself, at most 64 samples a call. Modulation chains have values per voice:
    `modChains[i].getValueAt (startSample)`. */
class VoiceEffectProcessor : public EffectProcessor
{
public:
    static constexpr int maxChunkSize = 64;

    /** Chunks end at the same samples, wherever a note has begun and whatever multiple of 64 the host's blocks are. */
    static int getChunkLength (int start, int end) noexcept    { return juce::jmin (end - start, maxChunkSize - start % maxChunkSize); }

    VoiceEffectProcessor (MainController*, const juce::String& id, int numVoices);

    /** Processes a chunk of a voice in place. */
    virtual void processVoiceBlock (int voiceIndex, juce::AudioBuffer<float>&, int startSample, int numSamples) = 0;

    /** Computes the voice's modulation and cuts the range into chunks. */
    virtual void renderVoiceBlock (int voiceIndex, juce::AudioBuffer<float>&, int startSample, int numSamples);

    /** For each stretch, before the voices. */
    virtual void computeMonoChainValues (int startSample, int numSamples);

    virtual void startVoice (int voiceIndex, const OrvaEvent&);
    virtual void stopVoice (int voiceIndex);
    virtual void resetVoice (int voiceIndex);

    /** How many channels the voices have: two for each microphone of a sampler. The audio lock is held. */
    virtual void voiceChannelCountChanged (int /*numChannels*/) {}

    juce::Path getSymbol() const override;


    /** In a container the effect has no voices and works on the sum, in `processSubBlock`. Set by the effect chain. */
    bool renderedOnSum = false;
};

} // namespace orva
