#pragma once

#include "dsp/EnvelopeFollower.h"
#include "nodes/algorithm/OrvaDspBase.h"

namespace scriptnode::dynamics
{

/** Replaces all channels by the level of the loudest. */
template <int NV>
class envelope_follower_impl : public OrvaDspBase
{
public:
    static constexpr bool isPolyphonic = NV > 1;

    /** Both in milliseconds. */
    void setAttack (double milliseconds) noexcept      { envelopes.change ([=] (auto& e) { e.setAttack (milliseconds); }); }
    void setRelease (double milliseconds) noexcept     { envelopes.change ([=] (auto& e) { e.setRelease (milliseconds); }); }

    void createParameters (ParameterList&) override;

    void prepare (const PrepareSpecs&);
    void reset() noexcept                              { envelopes.change ([] (auto& e) { e.reset(); }); }
    void process (ProcessData&) noexcept;

private:
    VoiceData<EnvelopeFollower::AttackRelease, NV> envelopes;
};

using envelope_follower = envelope_follower_impl<1>;

} // namespace scriptnode::dynamics
