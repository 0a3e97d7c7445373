#pragma once

#include "base/data/FixedPointerSet.h"
#include "core/modulation/EnvelopeModulator.h"
#include "core/modulation/TimeVariantModulator.h"
#include "core/modulation/VoiceStartModulator.h"
#include "core/tree/ChainHandler.h"

namespace orva
{

/** Holds the modulators that shape one thing (the gain, the pitch, a parameter), and combines what they say when a voice
    starts. Their blocks of values are rendered by the owner's ModulationChainBuffer.

    The audio thread walks short lists of the active modulators. A bypass that is switched while the chain is rendered
    takes effect at the next `beginBlock`. */
class ModulatorChain : public EnvelopeModulator,
                       public Chain
{
public:
    class ModulatorChainHandler;

    /** The parent owns the chain. */
    ModulatorChain (MainController*, const juce::String& id, int numVoices, Mode, Processor* parent);
    ~ModulatorChain() override;

    //==============================================================================
    /** Modulators by kind. What doesn't fit stays in the chain without running. */
    struct ActiveModulators
    {
        FixedPointerSet<VoiceStartModulator, 15> voiceStart;
        FixedPointerSet<TimeVariantModulator, 15> timeVariant;
        FixedPointerSet<EnvelopeModulator, 15> polyEnvelopes, monoEnvelopes;
        FixedPointerSet<Modulator, 47> all;
    };

    const ActiveModulators& getActive() const noexcept    { return active; }

    /** Another number each time that an envelope of the voices comes, goes or gets another intensity: they glide from where they are. */
    int getEnvelopeVersion() const noexcept     { return envelopeVersion; }

    bool hasVoiceStart() const noexcept         { return ! active.voiceStart.isEmpty(); }
    bool hasPolyEnvelopes() const noexcept      { return ! active.polyEnvelopes.isEmpty(); }
    bool hasMonoEnvelopes() const noexcept      { return ! active.monoEnvelopes.isEmpty(); }
    bool hasTimeVariants() const noexcept       { return ! active.timeVariant.isEmpty(); }
    bool hasMonophonicValues() const noexcept   { return hasTimeVariants() || hasMonoEnvelopes(); }
    bool hasActive() const noexcept             { return ! active.all.isEmpty(); }

    //==============================================================================
    /** Audio thread, before the first event of a block. */
    void beginBlock() noexcept;

    /** Audio thread, before each range: for the voices that sound, an envelope of another intensity is another envelope. */
    void followEnvelopeIntensities() noexcept;

    /** The common value of the voice-start modulators for a voice. */
    float getConstantVoiceValue (int voiceIndex) const noexcept;

    /** Starts the voice in all modulators and returns its first value; the share of the monophonic envelopes is then in
        `monophonicStartValue`. */
    float startVoice (int voiceIndex) override;
    void stopVoice (int voiceIndex) override;
    void reset (int voiceIndex) override;
    void handleOrvaEvent (const OrvaEvent&) override;

    /** With polyphonic envelopes: while all of them play. */
    bool isPlaying (int voiceIndex) const override;

    void calculateBlock (int, int) override     {}
    void prepareToPlay (double sampleRate, int samplesPerBlock) override;

    float monophonicStartValue = 1.0f;

    /** Set on chains that take voice-start modulators only: no blocks are computed for them. */
    bool voiceStartOnly = false;

    //==============================================================================
    Processor* getParentProcessor() override                { return parent; }
    const Processor* getParentProcessor() const override    { return parent; }

    /** How displays write a value of this chain, as percent unless the owner says otherwise. */
    std::function<juce::String (float)> valueToTextConverter;

    juce::Identifier getType() const override       { return "ModulatorChain"; }
    juce::String getName() const override           { return "Modulator Chain"; }
    juce::String getDescription() const override    { return "chain"; }
    juce::Colour getColour() const override;

    float getAttribute (int) const override         { return -1.0f; }

    Processor* getChildProcessor (int index) const override;
    int getNumChildProcessors() const override      { return static_cast<int> (modulators.size()); }
    int getNumInternalChains() const override       { return 0; }

    juce::ValueTree exportAsValueTree() const override;
    void restoreFromValueTree (const juce::ValueTree&) override;

private:
    class Combination;

    std::unique_ptr<ModulatorState> createSubclassedState (int) const override    { return nullptr; }
    bool switchesModules() const noexcept override                                { return true; }
    void refreshActiveModulators() noexcept;

    template <typename Function>
    void forEachEnvelope (Function&&);

    Processor* const parent;
    std::vector<std::unique_ptr<Modulator>> modulators;
    ActiveModulators active, off;
    int envelopeVersion = 0;
    bool wasBypassed = false;
    std::atomic<bool> activeListsAreOld { false };
    std::bitset<256> activeVoices;
};

} // namespace orva
