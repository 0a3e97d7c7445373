#pragma once

#include "nodes/algorithm/ParameterData.h"
#include "nodes/algorithm/VoiceData.h"
#include "nodes/network/NetworkEdit.h"

namespace scriptnode
{

/** For algorithms that click when one of their knobs is turned: the parameter goes to its new value within 20 ms, sample by sample.

    What modulates a parameter is heard at once, and so is what is set before the voice has sounded. Between two blocks the algorithm has
    the values that it was given last, whatever still glides. */
template <int NV>
class KnobGlides
{
public:
    /** Takes the place of the parameter's callback. */
    void add (ParameterData& parameter, const NetworkLink& link)
    {
        setters.push_back (parameter.callback);
        jassert (setters.size() <= maxParameters);

        parameter.callback = [this, &link, index = setters.size() - 1] (double value)
        {
            for (auto& voice : voices.getChanged())
            {
                voice.glides[index].change (value, link.isTurning && voice.hasSounded);
                voice.updateGliding();
            }

            setters[index] (value);
        };
    }

    void prepare (const PrepareSpecs& specs)
    {
        voices.prepare (specs);

        for (auto& voice : voices.getAll())
        {
            for (auto& glide : voice.glides)
                glide.distance.reset (specs.getNumSamples (0.02));

            voice.isGliding = false;
        }
    }

    void reset() noexcept
    {
        for (auto& voice : voices.getChanged())
        {
            voice.hasSounded = voice.isGliding = false;

            for (auto& glide : voice.glides)
                glide.distance.setCurrentAndTargetValue (0.0);
        }
    }

    /** Calls the function with the whole block, or with one sample after the other as long as a parameter glides. */
    template <typename Function>
    void process (ProcessData& block, Function processPart)
    {
        auto& voice = voices.get();
        voice.hasSounded = true;

        if (voice.isGliding)
            processGliding (voice, block, processPart);
        else
            processPart (block);
    }

private:
    static constexpr size_t maxParameters = NV == 1 ? 8 : 2;

    struct Glide
    {
        void change (double newValue, bool isSlow) noexcept
        {
            if (isSlow)
            {
                distance.setCurrentAndTargetValue (value + distance.getCurrentValue() - newValue);
                distance.setTargetValue (0.0);
            }

            value = newValue;
        }

        double value = 0.0;
        juce::SmoothedValue<double> distance;       // from there to what is heard
    };

    struct Voice
    {
        void updateGliding() noexcept      { isGliding = std::any_of (glides.begin(), glides.end(), [] (auto& glide) { return glide.distance.isSmoothing(); }); }

        std::array<Glide, maxParameters> glides;
        bool hasSounded = false, isGliding = false;
    };

    /** Not inline: the short way has to be short. */
    template <typename Function>
    [[gnu::noinline]] void processGliding (Voice& voice, ProcessData& block, Function processPart)
    {
        for (BlockPieces pieces (block); pieces.getNumLeft() > 0;)
        {
            const auto isGliding = voice.isGliding;

            if (isGliding)
            {
                setGliding (voice, [] (Glide& glide) { return glide.value + glide.distance.getNextValue(); });
                voice.updateGliding();
            }

            pieces.play (isGliding ? 1 : pieces.getNumLeft(), processPart);
        }

        setGliding (voice, [] (Glide& glide) { return glide.value; });
    }

    template <typename Function>
    void setGliding (Voice& voice, Function getValue)
    {
        for (size_t i = 0; i < setters.size(); ++i)
            if (auto& glide = voice.glides[i]; glide.distance.isSmoothing())
                setters[i] (getValue (glide));
    }

    std::vector<ParameterData::Callback> setters;
    VoiceData<Voice, NV> voices;
};

} // namespace scriptnode
