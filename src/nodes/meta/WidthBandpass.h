#pragma once

#include "dsp/filters/StateVariableFilterSubType.h"
#include "nodes/filters/FilterNodeBase.h"
#include "nodes/meta/HardcodedBase.h"

namespace scriptnode::meta::width_bandpass_impl
{

/** A high-pass and a low-pass that the width pulls apart: at 0 everything passes, at 1 both sit on the frequency and resonate. */
class instance : public hardcoded_base
{
public:
    void createParameters (ParameterList&) override;
    void initialise (NodeBase&) override;
    juce::String getSnippetText() const override;

    void prepare (const PrepareSpecs& specs)                   { forEach ([&] (auto& f) { f.prepare (specs); }, hp, lp); }
    void reset() noexcept                                      { forEach ([] (auto& f) { f.reset(); }, hp, lp); }
    void process (ProcessData& block) noexcept                 { forEach ([&] (auto& f) { f.process (block); }, hp, lp); }

private:
    filters::FilterNodeBase<StateVariableFilterSubType, 1> hp, lp;
};

} // namespace scriptnode::meta::width_bandpass_impl
