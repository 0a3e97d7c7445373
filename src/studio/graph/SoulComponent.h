#pragma once

#include "base/notices/PooledUIUpdater.h"
#include "nodes/patch/SoulPatch.h"

namespace scriptnode::core
{

/** The name of a patch, on a colour that says how it is. */
class SoulComponent final : public juce::Component,
                            private orva::PooledUIUpdater::SimpleTimer
{
public:
    SoulComponent (orva::PooledUIUpdater&, const SoulPatch&);

    void paint (juce::Graphics&) override;

private:
    void timerCallback() override;

    const SoulPatch& patch;
    SoulPatch::State shownState = SoulPatch::State::noProgram;
};

} // namespace scriptnode::core
