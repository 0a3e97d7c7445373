#include "modules/effects/PhaseFX.h"
#include "core/factory/ValueText.h"

namespace orva
{

const Attribute PhaseFX::attributes[]
{
    { Frequency1, "Frequency1", 1.0f, attribute::number<&PhaseFX::frequency1> },
    { Frequency2, "Frequency2", 1.0f, attribute::number<&PhaseFX::frequency2> },
    { Feedback,   "Feedback",   1.0f, attribute::number<&PhaseFX::feedback> },
    { Mix,        "Mix",        1.0f, attribute::number<&PhaseFX::mix> }
};

PhaseFX::PhaseFX (MainController* controller, const juce::String& id) : MasterEffectProcessor (controller, id)
{
    addAttributes (attributes, 1.0f);
    editorStateIds.add ("PhaseModulationChainShown");

    modChains.addChain (*this, "Phase Modulation");
    modChains.finalise();
    setChainValueText (PhaseChain, [this] (float v) { return frequencyToText (juce::jmin (frequency1.get(), frequency2.get()) + v * std::abs (frequency2 - frequency1)); });
}

//==============================================================================
/** Calls function (glide, value that it goes to). */
template <class Function>
void PhaseFX::forEachGlide (Function&& function)
{
    function (glides.frequency1, frequency1.get());
    function (glides.frequency2, frequency2.get());
    function (glides.feedback, juce::jlimit (-0.99f, 0.99f, feedback * 0.99f));
    function (glides.mix, mix.get());
}

void PhaseFX::prepareToPlay (double newSampleRate, int samplesPerBlock)
{
    MasterEffectProcessor::prepareToPlay (newSampleRate, samplesPerBlock);

    glideLength = static_cast<int> (0.05 * newSampleRate);
    endRest();
}

void PhaseFX::endRest()
{
    forEachGlide ([] (auto& glide, float target) { glide.jumpTo (target); });
    modulation.reset();
}

void PhaseFX::clearTail()
{
    states = {};
    lastOutput = {};
}

/** The coefficient of all stages, for a place between the two frequencies. */
float PhaseFX::getCoefficient (float position) const noexcept
{
    const auto [low, high] = std::minmax ({ glides.frequency1.getCurrent(), glides.frequency2.getCurrent() });
    const auto d = juce::jlimit (0.00001f, 100.0f, (low + (high - low) * position) * 2.0f / static_cast<float> (getSampleRate()));
    return (1.0f - d) / (1.0f + d);
}

void PhaseFX::processStereo (juce::AudioBuffer<float>& buffer, int startSample, int numSamples)
{
    forEachGlide ([this] (auto& glide, float target) { glide.follow (target, glideLength); });

    modulation.startBlock (modChains[PhaseChain], numSamples, glideLength);
    const auto isMoving = modulation.isMoving() || glides.frequency1.isRamping() || glides.frequency2.isRamping();

    auto* left = buffer.getWritePointer (0, startSample);
    auto* right = buffer.getWritePointer (1, startSample);
    auto coefficient = getCoefficient (modulation.getConstant());
    auto local = states;
    auto output = lastOutput;

    for (int i = 0; i < numSamples; ++i)
    {
        if (isMoving)
        {
            glides.frequency1.next();
            glides.frequency2.next();
            coefficient = getCoefficient (modulation.getNext (i));
        }

        const auto amount = glides.feedback.next(), wet = glides.mix.next();
        Frame frame { left[i] + output[0] * amount, right[i] + output[1] * amount };

        for (auto& state : local)
        {
            for (size_t c = 0; c < 2; ++c)
            {
                const auto filtered = state[c] - coefficient * frame[c];
                state[c] = coefficient * filtered + frame[c];
                frame[c] = filtered;
            }
        }

        output = frame;
        left[i] += output[0] * wet;
        right[i] += output[1] * wet;
    }

    states = local;
    lastOutput = output;

    if (! std::isfinite (output[0] + output[1]))
        clearTail();    // else it would go round for ever
}

} // namespace orva
