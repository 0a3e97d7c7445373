#pragma once

#include "core/effects/MasterEffectProcessor.h"
#include "core/modulation/LinearRamp.h"
#include "dsp/mda/MdaEffect.h"

namespace orva
{

/** A master effect around a small algorithm, whose parameters are its attributes. */
class MdaEffectWrapper : public MasterEffectProcessor
{
public:
    juce::Identifier getType() const override       { return effect->getEffectName(); }
    juce::String getDescription() const override    { return "deprecated"; }

    bool producesTail() const override              { return false; }
    void clearTail() override                       { effect->reset(); }
    void endRest() override;
    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void processStereo (juce::AudioBuffer<float>&, int startSample, int numSamples) override;

protected:
    MdaEffectWrapper (MainController*, const juce::String& id, std::unique_ptr<MdaEffect>);

    /** Replaces the two channels by what the algorithm makes of them. New settings glide. */
    void runEffect (float* const* channels, int numSamples);

    static constexpr size_t maxParameters = 6;

    struct Parameter
    {
        Relaxed<float> value;
        LinearRamp<float> ramp;     // audio thread
    };

    template <size_t index>
    static constexpr auto parameterAccess = attribute::custom<MdaEffectWrapper> ([] (auto& m) { return m.parameters[index].value.get(); },
                                                                                 [] (auto& m, float newValue) { m.parameters[index].value = newValue; });

    std::array<Parameter, maxParameters> parameters;

private:
    std::unique_ptr<MdaEffect> effect;      // audio thread
};

} // namespace orva
