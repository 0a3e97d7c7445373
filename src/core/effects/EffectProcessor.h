#pragma once

#include "core/effects/BypassFade.h"
#include "core/modulation/ModulationChainBuffer.h"
#include "core/modulation/ModulationChainBufferArray.h"

namespace orva
{

/** Base of all effects. It owns the effect's modulation chains: the concrete constructor declares them and then finalises
    the array. Rendering functions run on the audio thread, called by the effect chain.

    There are three kinds. A `VoiceEffectProcessor` works on each voice by itself. A `MonophonicEffectProcessor` works on the sum of the
    voices, from one event to the next. A `MasterEffectProcessor`, the most frequent kind, works on the sum in whole blocks, with a routing
    matrix and a fade when it is bypassed; if it may rest in silence, it tells its longest echo. */
class EffectProcessor : public Processor
{
public:
    EffectProcessor (MainController*, const juce::String& id, int numVoices);

    /** Forgets all that it has heard, for all its voices. The effect chain calls it before the effect is switched on again and after
        it was prepared. One that keeps no sound does nothing. */
    virtual void clearTail() = 0;

    /** Takes the present settings at once, so that the effect never glides into a new sound. The effect chain calls it before the first sound
        after a rest. After the instrument was silent for a change, such as another preset, master effects also get it in their first block:
        what keeps its setting, such as the phase of a chorus, goes on as if nothing had happened. */
    virtual void endRest()                          {}

    /** Whether the output outlasts the input. */
    virtual bool producesTail() const = 0;

    /** For hosts: how long the output may outlast the input, as the effect is set, until it is 60 dB softer. Any thread. */
    virtual double getTailSeconds() const           { return producesTail() ? 1.0 : 0.0; }

    /** Of echoes that come after each other in so many seconds, each as loud as the factor says. */
    static double getTailOfEchoes (double secondsBetween, double feedback) noexcept
    {
        constexpr auto endless = 60.0;
        return juce::jmin (endless, feedback < 1.0 ? secondsBetween * (1.0 + std::log (0.001) / std::log (juce::jmax (0.001, feedback))) : endless);
    }

    /** For each stretch of the block between two events, after the voices were rendered into the synthesiser's buffer. */
    virtual void processSubBlock (juce::AudioBuffer<float>&, int startSample, int numSamples) = 0;

    /** Before the first event of a block, also while the effect is bypassed. */
    virtual void beginBlock() noexcept              { modChains.beginBlock(); }

    virtual void handleEvent (const OrvaEvent&);

    void prepareToPlay (double sampleRate, int samplesPerBlock) override;

    /** Whether the chain calls the effect at all. */
    virtual bool isRunning() const noexcept         { return ! isOff() || bypassFade.isHeard(); }

    /** Whether the last output was audible. */
    bool isTailActive() const noexcept              { return tailActive; }

    /** The effect's modulation chains are its first children. */
    int getNumInternalChains() const override       { return modChains.size(); }
    int getNumChildProcessors() const override      { return modChains.size(); }
    Processor* getChildProcessor (int index) const override          { return modChains.getChain (index); }

    juce::ValueTree exportAsValueTree() const override;
    void restoreFromValueTree (const juce::ValueTree&) override;

    static constexpr juce::uint32 effectColour = 0xff3a6666;
    juce::Colour getColour() const override         { return juce::Colour (effectColour); }

    ModulationChainBufferArray modChains;

    /** Used by the effect chain. Master effects have a longer fade of their own. */
    BypassFade bypassFade;

protected:
    /** True when the first two channels are louder than about -60 dB anywhere in the range. */
    static bool isAudible (const juce::AudioBuffer<float>&, int startSample, int numSamples) noexcept;

    /** How displays write the values of a modulation chain. The function isn't called once the effect is gone. */
    void setChainValueText (int chainIndex, std::function<juce::String (float)>);

    Relaxed<bool> tailActive { false };
};

} // namespace orva
