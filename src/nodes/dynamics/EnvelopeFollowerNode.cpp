#include "nodes/dynamics/EnvelopeFollowerNode.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/dynamics/DynamicsNodes.h"

namespace scriptnode::dynamics
{

template <int NV>
void envelope_follower_impl<NV>::createParameters (ParameterList& list)
{
    list.add ({ "Attack", rangeWithCentre (0.0, 1000.0, 0.1, 50.0), 20.0, [this] (double v) { setAttack (v); } });
    list.add ({ "Release", rangeWithCentre (0.0, 1000.0, 0.1, 50.0), 50.0, [this] (double v) { setRelease (v); } });
}

template <int NV>
void envelope_follower_impl<NV>::prepare (const PrepareSpecs& specs)
{
    envelopes.prepare (specs);

    for (auto& envelope : envelopes.getAll())
        envelope.setSampleRate (specs.sampleRate);
}

template <int NV>
void envelope_follower_impl<NV>::process (ProcessData& block) noexcept
{
    auto& envelope = envelopes.get();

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

template class envelope_follower_impl<1>;
template class envelope_follower_impl<numPolyVoices>;

NodeForms getEnvelopeFollower()    { return makeForms<envelope_follower_impl<1>, envelope_follower_impl<numPolyVoices>, BypassTime::Fixed>(); }

} // namespace scriptnode::dynamics
