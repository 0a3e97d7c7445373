#pragma once

#include "nodes/algorithm/GlidingGain.h"
#include "nodes/algorithm/NodeProperty.h"
#include "nodes/algorithm/OrvaDspBase.h"

namespace scriptnode::core
{

/** Multiplies all channels by a level that glides. */
template <int NV>
class gain_impl : public OrvaDspBase
{
public:
    static constexpr bool isPolyphonic = NV > 1;

    /** In decibels; -100 is silence. */
    void setGain (double decibels);

    /** In milliseconds. Holds for what is left of a running glide, too. */
    void setSmoothingTime (double milliseconds)        { voices.setMilliseconds (milliseconds); }

    void createParameters (ParameterList&) override;
    void initialise (NodeBase&) override;

    void prepare (const PrepareSpecs& specs)           { voices.prepare (specs); }
    void reset() noexcept;
    void forgetInput() noexcept {}

    void process (ProcessData& block) noexcept
    {
        auto& voice = voices.get();
        voice.isStarting = false;
        voice.gain.applyTo (block);
    }

    /** A voice begins at this factor, not at the gain itself, when the second one isn't 0. */
    NodePropertyT<float> resetValue { "ResetValue", 0.0f }, useResetValue { "UseResetValue", 0.0f };

private:
    struct Voice
    {
        GlidingGain gain { 1.0f };
        bool isStarting = false;                  // it hasn't sounded yet: what its note sets is no change, and doesn't glide
    };

    GlidingVoices<Voice, NV> voices { 0.02 };
};

} // namespace scriptnode::core
