#pragma once

#include "core/synth/ModulatorSynth.h"
#include "core/tree/ChainHandler.h"

namespace orva
{

/** Makes no sound: the modulators in its gain chain run once for the whole instrument, and global modulators anywhere read
    what they say.

    Readers keep the values that they read. So these outlive the modulator, and the audio thread never looks at a module that
    may be gone. The values are those of the present block, wherever the container stands. */
class GlobalModulatorContainer : public ModulatorSynth,
                                 private Chain::Handler::Listener
{
public:
    /** The values of a modulator, in their raw form at the start of voices, with its intensity where it changes in time. */
    class SharedValues
    {
    public:
        /** False once the modulator has left the container. */
        bool isInUse() const noexcept                                { return inUse; }

        /** Audio thread: false while the modulator is switched off. Then its block holds nothing but ones. */
        bool isMoving() const noexcept                               { return ! isNeutral; }

        /** Of the latest note on this key; 1 where there is no such value. */
        float getNoteValue (int noteNumber) const noexcept           { return isVoiceStart && juce::isPositiveAndBelow (noteNumber, 128) ? noteValues[static_cast<size_t> (noteNumber)] : 1.0f; }

        /** Of the present block, from its start, one for each 8 samples. Null for a modulator that has none. */
        const float* getBlockValues (int startValue, int numValues) const noexcept
        {
            return startValue + numValues <= static_cast<int> (blockValues.size()) ? blockValues.data() + startValue : nullptr;
        }

        /** At a sample of the present block; 1 for a modulator that has no such values. */
        float getValueAt (int sample) const noexcept
        {
            const auto* value = getBlockValues (juce::jmax (0, sample) / TimeModulation::samplesPerValue, 1);
            return value != nullptr ? *value : 1.0f;
        }

    private:
        friend class GlobalModulatorContainer;

        std::atomic<bool> inUse { true };
        bool isVoiceStart = false, isNeutral = false;
        std::array<float, 128> noteValues {};
        std::vector<float> blockValues;
    };

    GlobalModulatorContainer (MainController*, const juce::String& id, int numVoices);
    ~GlobalModulatorContainer() override;

    juce::Identifier getType() const override       { return "GlobalModulatorContainer"; }
    juce::String getName() const override           { return "Global Modulator Container"; }
    juce::String getDescription() const override    { return "A container that processes Modulator instances that can be used at different locations."; }

    /** None for a module that isn't a modulator of the container. Not on the audio thread. */
    std::shared_ptr<const SharedValues> getValuesOf (const Processor*) const;

    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void renderSharedValues (juce::AudioBuffer<float>&, const OrvaEventBuffer&) override;
    void renderBlock (juce::AudioBuffer<float>&, const OrvaEventBuffer&) override      {}
    void preStartVoice (int voiceIndex, const OrvaEvent&) override;
    int countActiveVoices() const override          { return 0; }
    void insertDefaultEnvelope() override           {}

private:
    struct Source
    {
        const Processor* modulator;
        std::shared_ptr<SharedValues> values;
    };

    void processorChanged (EventType, Processor*) override;
    void refreshSources();
    void prepareSubBlock (int startSample, int numSamples) override;

    std::vector<Source> sources;    // changed with the tree
    std::vector<float> scratchValues;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (GlobalModulatorContainer)
};

} // namespace orva
