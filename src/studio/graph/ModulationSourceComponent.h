#pragma once

#include "base/notices/PooledUIUpdater.h"
#include "nodes/network/ModulationSourceNode.h"

namespace scriptnode
{

/** The handle of a modulation source: drag it onto a knob to drive that one. A right-click edits what it drives. */
class ModulationSourceBaseComponent : public juce::Component,
                                      protected PooledUIUpdater::SimpleTimer
{
public:
    explicit ModulationSourceBaseComponent (ModulationSourceNode&);

    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;
    void timerCallback() override {}

protected:
    const juce::ReferenceCountedObjectPtr<ModulationSourceNode> source;
};

/** The same with what the source has sent lately. */
class ModulationSourcePlotter : public ModulationSourceBaseComponent
{
public:
    using ModulationSourceBaseComponent::ModulationSourceBaseComponent;

    void paint (juce::Graphics&) override;
    void timerCallback() override;

private:
    std::vector<float> values;
    juce::RectangleList<float> bars;
    bool skipsTick = false;
};

} // namespace scriptnode
