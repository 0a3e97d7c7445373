#pragma once

#include "core/effects/MasterEffectProcessor.h"
#include "scripting/processors/ScriptAudioBlock.h"
#include "scripting/processors/ScriptedModule.h"

namespace orva
{

/** The module "ScriptFX": a script, or a signal graph, that works on the sum of a synthesiser. It hears the channels that the
    routing matrix connects, up to 16. */
class JavascriptMasterEffect : public ScriptedModule<MasterEffectProcessor>
{
public:
    enum Callback { onInit = 0, prepareToPlayCallback, processBlock, onControl };

    JavascriptMasterEffect (MainController*, const juce::String& id);
    ~JavascriptMasterEffect() override;

    static juce::Identifier getClassType()                  { return "ScriptFX"; }
    juce::Identifier getType() const override               { return getClassType(); }
    juce::String getDescription() const override            { return "A scriptable audio effect."; }

    bool producesTail() const override                      { return false; }
    double getTailSeconds() const override                  { return 5.0; }     // nobody knows what a script or a graph does

    void clearTail() override;
    void forgetInput() override;

    /** How often it had to forget what it has heard: the DSP modules of its script do so when they see another number. */
    int getNumSilences() const noexcept                     { return numSilences; }

    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void renderMasterBuffer (juce::AudioBuffer<float>&) override;
    void skipBlock (int numSamples) override;
    void processStereo (juce::AudioBuffer<float>&, int startSample, int numSamples) override;
    void setSoftBypass (bool shouldBeSoftBypassed, bool useRamp) override;
    void routingChanged() override;

private:
    struct Channels
    {
        std::vector<int> sources;       // of the routing matrix
        ScriptAudioBlock block;
    };

    void registerApiClasses (OrvaJavascriptEngine&) override;
    void prepareNetwork (ScriptNetwork&) override;
    int getPreparationCallbackIndex() const override        { return prepareToPlayCallback; }
    void afterCompilation() override;
    void rebuildChannels();
    bool isStereo() const;
    void processChannels (Channels&, float* const* samples, int numSamples);

    AudioSlot<Channels> channels;
    std::atomic<int> numSilences { 0 };
};

} // namespace orva
