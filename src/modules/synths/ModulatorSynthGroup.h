#pragma once

#include "core/factory/FactoryType.h"
#include "core/modulation/ModulationChainBuffer.h"
#include "core/synth/ModulatorSynth.h"
#include "core/tree/ChainHandler.h"
#include "modules/synths/SettingGlides.h"

namespace orva
{

class ModulatorSynthGroupVoice;

/** Starts voices of its children as one: several detuned ones for each note, or one that modulates the frequency of another.

    The children don't render for themselves: each voice of the group renders the voices that it has started, and the group's
    own modulation and effects work on their sum. */
class ModulatorSynthGroup : public ModulatorSynth,
                            public Chain
{
public:
    enum SpecialParameters
    {
        EnableFM = numSynthAttributes,
        CarrierIndex,           // among the children, from 1; none plays alone when FM is off and this is 0 or less
        ModulatorIndex,
        UnisonoVoiceAmount,
        UnisonoDetune,          // semitones between the middle and the outermost voice
        UnisonoSpread,
        ForceMono,
        KillSecondVoices        // a key that is struck again leaves only its latest note
    };

    enum SpecialChains
    {
        DetuneModulation = numInternalChains,
        SpreadModulation
    };

    struct Documentation : public ModulatorSynth::Documentation
    {
        Documentation();
    };

    ModulatorSynthGroup (MainController*, const juce::String& id, int numVoices);
    ~ModulatorSynthGroup() override;

    // --- Processor ---
    juce::Identifier getType() const override               { return "SynthGroup"; }
    juce::String getDescription() const override            { return "A container for other Sound generators that allows FM and other additional synthesis types."; }
    std::unique_ptr<ProcessorDocumentation> createDocumentation() const override;
    void restoreFromValueTree (const juce::ValueTree&) override;
    Processor* getChildProcessor (int index) const override;
    int getNumChildProcessors() const override              { return getNumInternalChains() + static_cast<int> (children.size()); }
    void prepareToPlay (double sampleRate, int samplesPerBlock) override;

    // --- Chain ---
    Processor* getParentProcessor() override                { return nullptr; }
    const Processor* getParentProcessor() const override    { return nullptr; }

    // --- ModulatorSynth ---
    /** The voices of the children. */
    int countActiveVoices() const override;
    void prepareSubBlock (int startSample, int numSamples) override;
    void forwardEventToChains (const OrvaEvent&) override;
    void resetVoicesNow() override;
    int gatherSoundsForEvent (const OrvaEvent& noteOn) override;
    bool makeRoomForVoices (int numToStart) override;
    void onRetriggeredNote (ModulatorSynthVoice&) override;

    /** Whether the indices name two different children, so that notes that start now use FM. */
    bool isFmSetUp() const noexcept                         { return fmEnabled && getChild (carrierIndex) != getChild (modulatorIndex) && getChild (carrierIndex) != nullptr && getChild (modulatorIndex) != nullptr; }

private:
    class ModulatorSynthGroupHandler;

    friend class ModulatorSynthGroupVoice;

    static const Attribute attributes[];

    void attributeChanged (int index) override;
    void clearInternalBuffer() override;
    void renderSubBlock (int startSample, int numSamples) override;
    ModulatorSynthGroupVoice& getGroupVoice (int index) const noexcept;

    /** A child by its index from 1; null for all others. */
    ModulatorSynth* getChild (int index) const noexcept     { return index > 0 && index <= static_cast<int> (children.size()) ? children[static_cast<size_t> (index - 1)].get() : nullptr; }

    /** Ends older notes when all voices of the child sound. */
    ModulatorSynthVoice* findChildVoice (const ModulatorSynth& child, const ModulatorSynthGroupVoice& voiceThatStarts);

    std::vector<std::unique_ptr<ModulatorSynth>> children;
    juce::ReferenceCountedObjectPtr<ModulatorSynthSound> groupSound;

    Relaxed<bool> fmEnabled { false }, forceMono { false }, killSecondVoices { true };
    Relaxed<int> carrierIndex { -1 }, modulatorIndex { -1 }, numUnisonVoices { 1 };
    Relaxed<float> unisonDetune { 0.0f }, unisonSpread { 1.0f };
    SettingGlides<1> width;         // of the children: none when they are forced to mono

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ModulatorSynthGroup)
};

} // namespace orva
