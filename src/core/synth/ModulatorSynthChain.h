#pragma once

#include "core/controller/RootChain.h"
#include "core/factory/FactoryType.h"
#include "core/macros/MacroControlBroadcaster.h"
#include "core/settings/MidiChannelFilterData.h"
#include "core/synth/ModulatorSynth.h"
#include "core/tree/ChainHandler.h"

namespace orva
{

/** A container of synthesisers: its children render into its buffer, its own gain modulation and effects work on the
    sum. The root of every instance's module tree is one; it also carries the instance's macros and channel filter. */
class ModulatorSynthChain : public ModulatorSynth,
                            public MacroControlBroadcaster,
                            public Chain,
                            public RootChain
{
public:
    ModulatorSynthChain (MainController* controller, const juce::String& id, int numVoices);
    ~ModulatorSynthChain() override;

    // --- Processor ---
    juce::Identifier getType() const override               { return "SynthChain"; }
    juce::String getDescription() const override            { return "A container for other Sound generators."; }
    juce::ValueTree exportAsValueTree() const override;
    void restoreFromValueTree (const juce::ValueTree&) override;
    Processor* getChildProcessor (int index) const override;
    int getNumChildProcessors() const override;
    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void restoreOwnState (const juce::ValueTree& state) override        { ModulatorSynth::restoreFromValueTree (state); }

    // --- Chain ---
    Processor* getParentProcessor() override                { return nullptr; }
    const Processor* getParentProcessor() const override    { return nullptr; }

    // --- ModulatorSynth ---
    void sourceChannelCountChanged() override;
    void destinationChannelCountChanged() override          {}
    void renderSharedValues (juce::AudioBuffer<float>& output, const OrvaEventBuffer& incoming) override;
    void renderBlock (juce::AudioBuffer<float>& output, const OrvaEventBuffer& incoming) override;
    void skipBlock (const OrvaEventBuffer& incoming, int numSamples) override;
    int countActiveVoices() const override;
    bool isSounding() const override;
    void resetVoicesNow() override;
    void fadeOutAllVoices() override;
    void insertDefaultEnvelope() override                   {}

    // --- RootChain ---
    Processor* getRootProcessor() noexcept override         { return this; }
    int getNumRenderChannels() const override               { return getMatrix().getNumSourceChannels(); }

    // --- The channel filter of the root chain ---
    const MidiChannelFilterData& getChannelFilter() const noexcept    { return channelFilter; }

    /** Empties the root chain and gives it back its defaults. Only the pitch modulation stays. */
    void resetToEmptyState();

    /** As MidiChannelFilterData takes it. Also releases the notes that are held. */
    void setChannelFilter (int data);

private:
    class ModulatorSynthChainHandler;

    void processIncoming (const OrvaEventBuffer&, int numSamples);
    void finishBetweenOwnEvents (int numSamples);

    template <typename Function>
    void handleOwnEvents (Function&& before);
    void mixSumInto (juce::AudioBuffer<float>& output, int numSamples);
    void applyChannelFilter (OrvaEventBuffer&) const noexcept;

    bool hasBegunBlock = false;
    MidiChannelFilterData channelFilter;
    std::vector<std::unique_ptr<ModulatorSynth>> synths;
    std::unique_ptr<FactoryType::Constrainer> childChainConstrainer;
    juce::String packageName;       // of presets that have one; only kept

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ModulatorSynthChain)
};

} // namespace orva
