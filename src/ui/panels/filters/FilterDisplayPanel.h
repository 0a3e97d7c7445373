#pragma once

#include "ui/panels/processor/PanelWithProcessorConnection.h"

namespace orva
{

/** The curve of a filter or an equaliser, as it sounds at the moment. */
class FilterDisplayPanel : public PanelWithProcessorConnection,
                           private juce::Timer
{
public:
    explicit FilterDisplayPanel (FloatingTile* parent);

    juce::Identifier getIdentifierForBaseClass() const override     { return "FilterDisplay"; }
    juce::Identifier getConnectableTypeId() const override          { return "PolyphonicFilter"; }
    std::unique_ptr<juce::Component> buildConnectedContent (int) override;

private:
    void timerCallback() override;
};

} // namespace orva
