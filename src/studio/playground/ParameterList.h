#pragma once

#include "ui/lookandfeel/GlobalOrvaLookAndFeel.h"

namespace snex::jit
{

/** A knob for each parameter of a node's code. */
class ParameterList final : public juce::Component
{
public:
    ~ParameterList() override;

    /** Knobs that were there before keep their values. */
    void setParameters (const std::vector<juce::Identifier>&);

    int getHeightForWidth (int width) const;

    std::function<void (const juce::Identifier& name, double value)> onChange;

    void resized() override;

private:
    orva::GlobalOrvaLookAndFeel knobLookAndFeel;
    std::vector<std::unique_ptr<juce::Slider>> knobs;
};

} // namespace snex::jit
