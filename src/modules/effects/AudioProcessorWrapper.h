#pragma once

#include <juce_audio_processors/juce_audio_processors.h>
#include "base/threads/WeakReference.h"
#include "core/effects/MasterEffectProcessor.h"
#include "core/modulation/GlidingModulation.h"

namespace orva
{

/** Plays another audio processor as an effect. Nothing offers one so far, so the module passes its input on. */
class AudioProcessorWrapper : public MasterEffectProcessor
{
public:
    enum ChainIndex
    {
        WetChain = 0
    };

    AudioProcessorWrapper (MainController*, const juce::String& id);
    ~AudioProcessorWrapper() override;

    juce::Identifier getType() const override       { return "AudioProcessorWrapper"; }
    juce::String getDescription() const override    { return "deprecated"; }

    /** Takes a stereo processor, or none. The name is saved. Not for the audio thread. */
    void setHostedProcessor (std::unique_ptr<juce::AudioProcessor>, const juce::String& name);

    /** An editor that shows the processor's own one. */
    class Content
    {
    public:
        virtual ~Content() = default;

        /** Called before the hosted processor is deleted. */
        virtual void hostedProcessorDeleted() = 0;

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    /** Message thread. */
    void addContent (Content* content)              { contents.add (content); }

    /** The parameters are those of the processor. */
    float getAttribute (int index) const override;
    float getDefaultValue (int index) const override;
    void setInternalAttribute (int index, float value) override;

    juce::ValueTree exportAsValueTree() const override;
    void restoreFromValueTree (const juce::ValueTree&) override;

    bool producesTail() const override              { return false; }
    void clearTail() override;
    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void processStereo (juce::AudioBuffer<float>&, int startSample, int numSamples) override;

private:
    juce::AudioProcessorParameter* getParameter (int index) const;
    void prepareProcessor (juce::AudioProcessor&) const;

    juce::CriticalSection processorLock;    // the audio thread only tries it
    std::unique_ptr<juce::AudioProcessor> processor;
    juce::String processorId { "unused" };
    juce::Array<WeakReference<Content>> contents;

    // Audio thread
    juce::AudioBuffer<float> wetBuffer { 2, 0 };
    juce::MidiBuffer noMidi;
    GlidingModulation modulation;
};

} // namespace orva
