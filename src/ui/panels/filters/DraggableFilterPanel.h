#pragma once

#include "ui/panels/processor/PanelWithProcessorConnection.h"

namespace orva
{

/** An equaliser as a curve that can be dragged. */
class DraggableFilterPanel : public PanelWithProcessorConnection
{
public:
    explicit DraggableFilterPanel (FloatingTile* parent);

    juce::Identifier getIdentifierForBaseClass() const override     { return "DraggableFilterPanel"; }
    juce::Identifier getConnectableTypeId() const override          { return "CurveEq"; }
    std::unique_ptr<juce::Component> buildConnectedContent (int) override;
};

} // namespace orva
