#pragma once

#include "core/effects/MasterEffectProcessor.h"
#include "core/factory/ModuleRegistry.h"
#include "core/modulation/ModulatorChain.h"

/** The smallest modules of each kind, for tests of what holds them. */
namespace orva::test
{

struct TestModule : Processor
{
    TestModule (MainController* controller, const juce::String& id, int voices = 4) : Processor (controller, id, voices)
    {
        parameterNames.add ("Value");
    }

    juce::Identifier getType() const override                       { return "Test"; }
    juce::String getDescription() const override                    { return "For tests"; }
    float getAttribute (int) const override                         { return value; }
    void setInternalAttribute (int, float newValue) override        { value = newValue; }
    Processor* getChildProcessor (int) const override               { return nullptr; }
    int getNumChildProcessors() const override                      { return 0; }

    float value = 0.0f;
};

/** Answers the velocity of the note. */
struct TestVoiceStart : VoiceStartModulator
{
    TestVoiceStart (MainController* controller, const juce::String& id, int voices, Mode m)
        : Modulation (m), VoiceStartModulator (controller, id, voices, m)
    {
    }

    juce::Identifier getType() const override                       { return "Velocity"; }
    juce::String getDescription() const override                    { return "For tests"; }
    float calculateVoiceStartValue (const OrvaEvent& e) override    { return e.getFloatVelocity(); }
};

/** Moves by a step with every control value. */
struct TestTimeVariant : TimeVariantModulator
{
    TestTimeVariant (MainController* controller, const juce::String& id, Mode m)
        : Modulation (m), TimeVariantModulator (controller, id, m)
    {
    }

    juce::Identifier getType() const override                       { return "LFO"; }
    juce::String getDescription() const override                    { return "For tests"; }
    void handleOrvaEvent (const OrvaEvent&) override                {}

    void calculateBlock (int start, int num) override
    {
        for (int i = start; i < start + num; ++i, value += step)
            getCalculatedValues()[i] = value;
    }

    float value = 1.0f, step = 0.0f;
};

/** Plays at the level of its voice, from the start to the stop of the note. */
struct TestEnvelope : EnvelopeModulator
{
    TestEnvelope (MainController* controller, const juce::String& id, int voices, Mode m)
        : Modulation (m), EnvelopeModulator (controller, id, voices, m), levels (static_cast<size_t> (voices))
    {
    }

    juce::Identifier getType() const override                       { return "SimpleEnvelope"; }
    juce::String getDescription() const override                    { return "For tests"; }
    std::unique_ptr<ModulatorState> createSubclassedState (int) const override    { return nullptr; }

    float startVoice (int voice) override                           { return levels[static_cast<size_t> (voice)] = startLevel; }
    void stopVoice (int voice) override                             { levels[static_cast<size_t> (voice)] = 0.0f; }
    bool isPlaying (int voice) const override                       { return levels[static_cast<size_t> (voice)] > 0.0f; }

    void calculateBlock (int start, int num) override
    {
        std::fill_n (getCalculatedValues() + start, num, levels[static_cast<size_t> (currentVoice)]);
    }

    float startLevel = 1.0f;
    std::vector<float> levels;
};

/** Multiplies the signal, and remembers what it was asked for. */
struct TestGainEffect : MasterEffectProcessor
{
    TestGainEffect (MainController* controller, const juce::String& id, float g) : MasterEffectProcessor (controller, id), gain (g)
    {
        modChains.addChain (*this, "Gain Modulation");
        modChains.finalise();
    }

    juce::Identifier getType() const override                       { return "SimpleGain"; }
    juce::String getDescription() const override                    { return "For tests"; }
    float getAttribute (int) const override                         { return gain; }
    void setInternalAttribute (int, float newValue) override        { gain = newValue; }
    bool producesTail() const override                              { return true; }
    void clearTail() override                                       { ++numTailsCleared; }

    void processStereo (juce::AudioBuffer<float>& buffer, int start, int num) override
    {
        buffer.applyGain (start, num, gain);
    }

    float gain;
    int numTailsCleared = 0;
};

inline void registerTestEffect()
{
    ModuleRegistry::add ("SimpleGain", [] (const ModuleArguments& a) -> std::unique_ptr<Processor> { return std::make_unique<TestGainEffect> (a.controller, a.id, 1.0f); });
}

/** Lets the factories make them, under the types whose place they take. */
inline void registerTestModules()
{
    ModuleRegistry::add ("Velocity", [] (const ModuleArguments& a) -> std::unique_ptr<Processor> { return std::make_unique<TestVoiceStart> (a.controller, a.id, a.numVoices, a.mode); });
    ModuleRegistry::add ("LFO", [] (const ModuleArguments& a) -> std::unique_ptr<Processor> { return std::make_unique<TestTimeVariant> (a.controller, a.id, a.mode); });
    ModuleRegistry::add ("SimpleEnvelope", [] (const ModuleArguments& a) -> std::unique_ptr<Processor> { return std::make_unique<TestEnvelope> (a.controller, a.id, a.numVoices, a.mode); });
    registerTestEffect();
}

} // namespace orva::test
