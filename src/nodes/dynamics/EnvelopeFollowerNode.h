#pragma once

#include "dsp/EnvelopeFollower.h"
#include "nodes/algorithm/OrvaDspBase.h"

namespace scriptnode::dynamics
{

/** Replaces all channels by the level of the loudest. */
class envelope_follower : public OrvaDspBase
{
public:
    /** Both in milliseconds. */
    void setAttack (double milliseconds) noexcept          { envelope.setAttack (milliseconds); }
    void setRelease (double milliseconds) noexcept         { envelope.setRelease (milliseconds); }

    void createParameters (ParameterList&) override;

    void prepare (const PrepareSpecs& specs)               { envelope.setSampleRate (specs.sampleRate); }
    void reset() noexcept                                  { envelope.reset(); }
    void process (ProcessData&) noexcept;

private:
    EnvelopeFollower::AttackRelease envelope;
};

} // namespace scriptnode::dynamics
