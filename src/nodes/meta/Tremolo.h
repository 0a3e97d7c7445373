#pragma once

#include "nodes/core/Gain.h"
#include "nodes/core/Oscillator.h"
#include "nodes/core/Peak.h"
#include "nodes/math/OpNode.h"
#include "nodes/meta/HardcodedBase.h"

namespace scriptnode::meta::tremolo_impl
{

/** A slow sine moves the level of both channels, or pans them: the more it pans, the less it does the other. */
class instance : public hardcoded_base
{
public:
    void createParameters (ParameterList&) override;
    void initialise (NodeBase&) override;
    juce::String getSnippetText() const override;

    void prepare (const PrepareSpecs&);
    void reset() noexcept;
    void forgetInput() noexcept {}
    void handleOrvaEvent (const OrvaEvent& event)    { oscillator.handleOrvaEvent (event); }
    void process (ProcessData&) noexcept;
    void skip (double numSamples) noexcept           { oscillator.skip (countControlSamples (static_cast<int> (numSamples))); }

private:
    using Multiplier = math::OpNode<math::Operations::mul, 1>;
    using SignalToModulation = math::OpNode<math::Operations::sig2mod, 1>;

    int countControlSamples (int numSamples) noexcept;
    void processPiece (ProcessData&) noexcept;
    void moveGains (int numControlSamples) noexcept;

    Multiplier mul;
    core::oscillator_impl<1> oscillator;
    Multiplier stereoTremolo, monoTremolo;
    SignalToModulation stereoToModulation, monoToModulation;
    core::peak stereoPeak, monoPeak;
    core::gain_impl<1> monoGain, leftGain, rightGain;

    // Has a sample for each 8 of the signal
    juce::AudioBuffer<float> control;
    int samplesUntilControl = 0;
    std::vector<float> spareChannel;
};

} // namespace scriptnode::meta::tremolo_impl
