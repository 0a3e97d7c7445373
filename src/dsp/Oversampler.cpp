#include "dsp/Oversampler.h"

namespace orva
{

Oversampler::HalfBand::HalfBand (float transitionWidth, float stopBandDecibels)
{
    const auto design = juce::dsp::FilterDesign<float>::designIIRLowpassHalfBandPolyphaseAllpassMethod (transitionWidth, stopBandDecibels);

    for (int i = 0; i < design.directPath.size(); ++i)
        coefficients.push_back (design.directPath[i]->coefficients[0]);

    numDirect = coefficients.size();

    for (int i = 1; i < design.delayedPath.size(); ++i)     // the first one is the delay
        coefficients.push_back (design.delayedPath[i]->coefficients[0]);
}

static float processAllpasses (float input, const float* coefficients, float* state, size_t begin, size_t end) noexcept
{
    for (auto i = begin; i < end; ++i)
    {
        const auto output = coefficients[i] * input + state[i];
        state[i] = input - coefficients[i] * output;
        input = output;
    }

    return input;
}

float Oversampler::HalfBand::direct (float input, float* state) const noexcept
{
    return processAllpasses (input, coefficients.data(), state, 0, numDirect);
}

float Oversampler::HalfBand::delayed (float input, float* state) const noexcept
{
    return processAllpasses (input, coefficients.data(), state, numDirect, coefficients.size());
}

double Oversampler::HalfBand::getLatency() const noexcept
{
    double latency = 0.0;

    for (size_t i = 0; i < numDirect; ++i)
        latency += (1.0 - coefficients[i]) / (1.0 + coefficients[i]);

    return latency;
}

//==============================================================================
/** The first stage has the narrowest transition; what it has removed makes the task of the next ones easier. */
Oversampler::Stage::Stage (int index)
    : up (index == 0 ? 0.06f : 0.12f, -70.0f + 8.0f * static_cast<float> (index)),
      down (index == 0 ? 0.075f : 0.15f, -60.0f + 8.0f * static_cast<float> (index))
{
}

Oversampler::Oversampler (int numDoublings)
{
    for (int i = 0; i < numDoublings; ++i)
    {
        auto& stage = stages.emplace_back (i);
        stage.upState = stateSize;
        stage.downState = stage.upState + stage.up.coefficients.size();
        stateSize = stage.downState + stage.down.coefficients.size() + 1;       // the last one is the delay
    }
}

double Oversampler::getLatency() const noexcept
{
    double latency = 0.0;

    for (size_t i = 0; i < stages.size(); ++i)
        latency += (stages[i].up.getLatency() + stages[i].down.getLatency()) / (1 << i);

    return latency;
}

void Oversampler::prepare (int numChannels, int maxSamples)
{
    for (auto& stage : stages)
        stage.buffer.setSize (numChannels, maxSamples *= 2);

    auto& last = stages.back().buffer;
    channels.assign (last.getArrayOfWritePointers(), last.getArrayOfWritePointers() + numChannels);
}

//==============================================================================
/** A decaying filter would end in numbers that the processor is slow with. */
static void snapToZero (float* state, size_t size) noexcept
{
    for (size_t i = 0; i < size; ++i)
        if (! (std::abs (state[i]) > 1.0e-8f))      // nor may it keep what is no number
            state[i] = 0.0f;
}

float* const* Oversampler::processUp (const float* const* input, int numChannels, int numSamples, float* state) noexcept
{
    for (int channel = 0; channel < numChannels; ++channel, state += stateSize)
    {
        const auto* source = input[channel];
        auto length = numSamples;

        for (auto& stage : stages)
        {
            auto* result = stage.buffer.getWritePointer (channel);
            auto* memory = state + stage.upState;

            for (int i = 0; i < length; ++i)
            {
                result[2 * i] = stage.up.direct (source[i], memory);
                result[2 * i + 1] = stage.up.delayed (source[i], memory);
            }

            source = result;
            length *= 2;
        }

        snapToZero (state, stateSize);
    }

    return channels.data();
}

void Oversampler::processDown (float* const* output, int numChannels, int numSamples, float* state) noexcept
{
    for (int channel = 0; channel < numChannels; ++channel, state += stateSize)
    {
        for (auto stage = stages.size(); stage-- > 0;)
        {
            auto& filter = stages[stage].down;
            const auto* source = stages[stage].buffer.getReadPointer (channel);
            auto* result = stage > 0 ? stages[stage - 1].buffer.getWritePointer (channel) : output[channel];
            auto* memory = state + stages[stage].downState;
            auto& delay = memory[filter.coefficients.size()];

            for (int i = 0; i < numSamples << stage; ++i)
            {
                result[i] = 0.5f * (delay + filter.direct (source[2 * i], memory));
                delay = filter.delayed (source[2 * i + 1], memory);
            }
        }

        snapToZero (state, stateSize);
    }
}

} // namespace orva
