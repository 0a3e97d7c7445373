#pragma once

#include <bitset>
#include <vector>
#include "core/effects/MasterEffectProcessor.h"
#include "core/effects/MonophonicEffectProcessor.h"
#include "core/effects/VoiceEffectProcessor.h"
#include "core/tree/ChainHandler.h"

namespace orva
{

class OrvaEventBuffer;

/** Holds the effects of a synthesiser and runs them: voice effects inside each voice, then monophonic effects, then the
    master effects in series on the sum.

    The functions of the first group run on the audio thread, called by the synthesiser and its voices. */
class EffectProcessorChain : public Processor,
                             public Chain
{
public:
    /** The synthesiser that owns the chain, with its routing and the events of its block. */
    EffectProcessorChain (Processor& owner, RoutableProcessor& ownerRouting, const OrvaEventBuffer&, const juce::String& id, int numVoices);
    ~EffectProcessorChain() override;

    //==============================================================================
    /** Before the first event of a block. */
    void beginBlock() noexcept;

    void handleEffectEvent (const OrvaEvent&);
    void startEffectVoice (int voiceIndex, const OrvaEvent&);
    void stopEffectVoice (int voiceIndex);
    void resetEffectVoice (int voiceIndex);

    /** For each stretch between two events: before the voices, in each voice, and after them. */
    void computeVoiceEffectChains (int startSample, int numSamples);
    void renderVoiceEffects (int voiceIndex, juce::AudioBuffer<float>&, int startSample, int numSamples);
    void processSubBlock (juce::AudioBuffer<float>&, int startSample, int numSamples);

    /** False when `renderVoiceEffects` leaves every voice as it is. */
    bool hasVoiceEffects() const noexcept;

    /** Once, at the end of the block. */
    void processMasterEffects (juce::AudioBuffer<float>&);

    /** True while a voice has to stay alive for an effect that rings out. */
    bool hasTailingVoiceEffects() const noexcept;

    //==============================================================================
    /** Fades the master effects out so that their tails end, and brings them back after 120 ms. These three are for the
        audio thread, or for others while the chain isn't rendered. */
    void fadeOutMasterEffects();

    bool isFadingOutTails() const noexcept    { return tailCountdown > 0 && ! isBypassed(); }

    /** Ends such a fade: the effects return with a fade. */
    void restoreMasterEffects();

    /** Nothing sounds any more: all effects are there at once and have forgotten what they heard. */
    void resetEffects();

    //==============================================================================
    /** In a container, voice effects run on the sum. Set it before effects are added. */
    void setVoiceEffectsOnSum (bool shouldRunOnSum) noexcept    { voiceEffectsOnSum = shouldRunOnSum; }

    class EffectChainHandler;

    Processor* getParentProcessor() override                { return &owner; }
    const Processor* getParentProcessor() const override    { return &owner; }

    juce::Identifier getType() const override       { return "EffectChain"; }
    juce::String getName() const override           { return "FX Chain"; }
    juce::String getDescription() const override    { return "chain"; }
    juce::Colour getColour() const override         { return juce::Colour (EffectProcessor::effectColour); }

    void prepareToPlay (double sampleRate, int samplesPerBlock) override;

    /** Voice effects first, then monophonic ones, then master effects. */
    Processor* getChildProcessor (int index) const override;
    int getNumChildProcessors() const override;

private:
    bool switchesModules() const noexcept override          { return true; }
    void endRest();

    Processor& owner;
    RoutableProcessor& ownerRouting;
    const OrvaEventBuffer& eventBuffer;

    std::vector<std::unique_ptr<VoiceEffectProcessor>> voiceEffects;
    std::vector<std::unique_ptr<MonophonicEffectProcessor>> monoEffects;
    std::vector<std::unique_ptr<MasterEffectProcessor>> masterEffects;
    std::vector<EffectProcessor*> allEffects;

    bool voiceEffectsOnSum = false;
    bool wasBypassed = false;                         // the audio thread's: in the last block
    std::bitset<256> soundingVoices;                  // the audio thread's
    std::atomic<juce::int64> tailCountdown { -1 };    // samples left of the fade that ends tails
    std::atomic<bool> isResting { false };            // until the first sound after a reset; master effects know it themselves
    int killFadeSamples = 22050;
    juce::AudioBuffer<float> dryBuffer { 2, 0 };
};

} // namespace orva
