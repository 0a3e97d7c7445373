#pragma once

#include "base/events/OrvaEventBuffer.h"
#include "scripting/processors/ScriptNetwork.h"

#include <map>

namespace orva::test
{

/** A graph with one parameter, "Level". It adds the level to every sample of a voice that has started, or of any block that is
    none of a voice, and ends a voice with its note. */
class FakeNetwork : public ScriptNetwork,
                    private ScriptParameterHandler
{
public:
    /** All networks are of this kind while it lives. */
    struct Registration
    {
        Registration()      { setCreator (create); }
        ~Registration()     { setCreator (nullptr); }
    };

    static Ptr create (ProcessorWithScriptingContent& module, const juce::ValueTree& tree, bool isPolyphonic)
    {
        return new FakeNetwork (module, tree, isPolyphonic);
    }

    FakeNetwork (ProcessorWithScriptingContent& module, const juce::ValueTree& t, bool p)
        : ScriptNetwork (&module, nullptr, 0), tree (t), isPolyphonic (p)
    {
        addFunction ("setForwardControlsToParameters", api<&FakeNetwork::setForwarding>);
    }

    juce::Identifier getObjectName() const override                     { return "DspNetwork"; }
    juce::String getNetworkId() const override                          { return tree["ID"]; }
    juce::ValueTree copyTree() const override                           { return tree.createCopy(); }

    void restoreValues (const juce::ValueTree& copy, const juce::ValueTree& start) override
    {
        setParameter (0, (copy.isValid() ? copy : start)["Level"]);
    }

    void setNumChannels (int newNumber) override                        { numChannels = newNumber; }
    void prepareToPlay (double newRate, int newSize) override           { sampleRate = newRate; blockSize = newSize; }

    void reset() override                                               { notes.clear(); }
    void forgetInput() override                                         {}
    void setScriptStarting (bool) override                              {}

    void startVoice (int voice, const OrvaEvent& noteOn) override       { notes[voice] = noteOn.getNoteNumber(); }

    void handleEvent (const OrvaEvent& event, int voice) override
    {
        if (event.isNoteOff())
            notes.erase (voice);
    }

    bool process (const Block& block) override
    {
        numEvents = block.events != nullptr ? block.events->getNumUsed() : -1;

        if (block.voiceIndex != allVoices && ! notes.contains (block.voiceIndex))
            return false;

        for (int channel = 0; channel < block.numChannels; ++channel)
            juce::FloatVectorOperations::add (block.channels[channel], getParameter (0), block.numSamples);

        return true;
    }

    ScriptParameterHandler& getParameterHandler() override              { return *this; }
    bool forwardsControlsToParameters() const override                  { return forwards; }
    void setForwarding (bool shouldForward)                             { forwards = shouldForward; }

    const juce::ValueTree tree;
    const bool isPolyphonic;
    int numChannels = 0, blockSize = 0, numEvents = 0;
    double sampleRate = 0.0;
    std::map<int, int> notes;       // by voice

private:
    juce::Identifier getParameterId (int) const override                { return "Level"; }
    int getNumParameters() const override                               { return 1; }
    void setParameter (int, float newValue) override                    { const_cast<juce::ValueTree&> (tree).setProperty ("Level", newValue, nullptr); }
    float getParameter (int index) const override                       { return index == 0 ? static_cast<float> (tree.getProperty ("Level", 0.5f)) : 0.0f; }

    bool forwards = true;
};

} // namespace orva::test
