#pragma once

#include "core/threads/LockFreeDispatcher.h"
#include "ui/panels/processor/PanelWithProcessorConnection.h"

namespace orva
{

/** Connects all panels of its container that show a sampler to the one that it is connected to itself: at first, and after each
    change of the instrument, to the first one there is. */
class SamplerConnectorPanel : public PanelWithProcessorConnection,
                              private LockFreeDispatcher::PresetLoadListener
{
public:
    explicit SamplerConnectorPanel (FloatingTile* parent);
    ~SamplerConnectorPanel() override;

    juce::Identifier getIdentifierForBaseClass() const override     { return "GlobalConnectorStreamingSampler"; }
    bool showTitleInPresentationMode() const override               { return false; }
    int getFixedHeight() const override                             { return 18; }

    /** Connectors leave each other alone. */
    juce::Identifier getConnectableTypeId() const override          { return "Skip"; }
    std::unique_ptr<juce::Component> buildConnectedContent (int) override;
    void contentRefreshed() override;

private:
    void newPresetLoaded() override;
};

} // namespace orva
