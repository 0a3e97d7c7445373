#pragma once

#include "nodes/algorithm/KnobGlides.h"
#include "nodes/core/FixDelay.h"
#include "nodes/core/Gain.h"
#include "nodes/core/TempoSync.h"
#include "nodes/meta/WidthBandpass.h"
#include "nodes/routing/Matrix.h"
#include "nodes/routing/SendReceive.h"

namespace scriptnode::meta::filter_delay_impl
{

/** An echo in time with the host, which passes a band-pass each time it comes back. There is no dry signal in it. */
class instance : public hardcoded_base
{
public:
    void createParameters (ParameterList&) override;
    void initialise (NodeBase&) override;
    juce::String getSnippetText() const override;

    void prepare (const PrepareSpecs&);
    size_t getNumBytesFor (const PrepareSpecs& specs) const noexcept    { return delay.getNumBytesFor (inStereo (specs)); }
    void reset() noexcept;
    void process (ProcessData&) noexcept;

private:
    /** Can be switched off, at once. */
    struct SwitchedMatrix : routing::Matrix
    {
        void createParameters (ParameterList&) override;
        void process (ProcessData&) noexcept;

        Relaxed<bool> isOff { false };
    };

    void processPart (ProcessData&) noexcept;

    SwitchedMatrix leftOnly, stereo, rightOnly;
    core::tempo_sync tempo;
    core::gain_impl<1> gain;
    routing::ReceiveNode feedbackOut;
    width_bandpass_impl::instance bandpass;
    core::fix_delay delay;
    routing::SendNode feedbackIn;
    KnobGlides<1> frequencyGlide;               // the other knobs don't click
    const NetworkLink* link = nullptr;
    std::vector<float> spareChannel;
};

} // namespace scriptnode::meta::filter_delay_impl
