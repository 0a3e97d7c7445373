#include "nodes/dynamics/EnvelopeFollowerNode.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/dynamics/DynamicsNodes.h"

namespace scriptnode::dynamics
{

void envelope_follower::createParameters (ParameterList& list)
{
    list.add ({ "Attack", rangeWithCentre (0.0, 1000.0, 0.1, 50.0), 20.0, [this] (double v) { setAttack (v); } });
    list.add ({ "Release", rangeWithCentre (0.0, 1000.0, 0.1, 50.0), 50.0, [this] (double v) { setRelease (v); } });
}

void envelope_follower::process (ProcessData& block) noexcept
{
    for (int i = 0; i < block.size; ++i)
    {
        auto level = 0.0f;

        for (const auto* channel : block.getChannels())
            level = juce::jmax (level, std::abs (channel[i]));

        const auto value = envelope.next (level);

        for (auto* channel : block.getChannels())
            channel[i] = value;
    }

    envelope.forgetInvalidInput();
}

NodeForms getEnvelopeFollower()    { return makeForms<envelope_follower, void, BypassTime::Fixed>(); }

} // namespace scriptnode::dynamics
