#pragma once

#include "dsp/filters/SimpleOnePoleSubType.h"
#include "nodes/core/Gain.h"
#include "nodes/core/Peak.h"
#include "nodes/dynamics/EnvelopeFollowerNode.h"
#include "nodes/filters/FilterNodeBase.h"
#include "nodes/math/OpNode.h"
#include "nodes/meta/HardcodedBase.h"
#include "nodes/routing/MidSide.h"

namespace scriptnode::meta::transient_designer_impl
{

/** Sharpens attacks or softens them: the gain follows the difference of a fast and a slow envelope. Channels beyond the second pass. */
class instance : public hardcoded_base
{
public:
    static constexpr bool glidesWhenTurned = true;

    void createParameters (ParameterList&) override;
    void initialise (NodeBase&) override;
    juce::String getSnippetText() const override;

    void prepare (const PrepareSpecs&);
    void reset() noexcept;
    void process (ProcessData&) noexcept;

private:
    template <typename Operation> using Op = math::OpNode<Operation, 1>;

    void analyse (const ProcessData&) noexcept;

    // In the order in which the analysis uses them
    filters::FilterNodeBase<SimpleOnePoleSubType, 1> inputHighPass;
    core::gain_impl<1> analysisGain;
    Op<math::Operations::pow> pow;
    routing::MsDecoder msDecode;
    Op<math::Operations::mul> mul;
    Op<math::Operations::clear> clear;
    routing::MsEncoder msEncode;
    Op<math::Operations::clip> inputClip;
    dynamics::envelope_follower fastFollower, slowFollower;
    Op<math::Operations::mul> inverter, ratio;
    Op<math::Operations::add> add;
    Op<math::Operations::clip> clip;

    // Never played: they have their names for those who ask, and their settings
    core::peak peak;
    Op<math::Operations::clear> analysisClear;
    core::gain_impl<1> compensateGain;

    core::gain_impl<1> dynamicGain;
    juce::AudioBuffer<float> levels;      // from 0 to 1; at 0.5 the gain is 0 dB
    std::vector<float> spareChannel;
};

} // namespace scriptnode::meta::transient_designer_impl
