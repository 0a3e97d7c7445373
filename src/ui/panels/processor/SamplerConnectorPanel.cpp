#include "ui/panels/processor/SamplerConnectorPanel.h"

#include "core/controller/MainController.h"
#include "sampler/ModulatorSampler.h"
#include "ui/tiles/FloatingTile.h"
#include "ui/tiles/FloatingTileContainer.h"

namespace orva
{

SamplerConnectorPanel::SamplerConnectorPanel (FloatingTile* parent) : PanelWithProcessorConnection (parent)
{
    getMainController()->getLockFreeDispatcher().addPresetLoadListener (this);
}

SamplerConnectorPanel::~SamplerConnectorPanel()
{
    if (auto* controller = getMainController())
        controller->getLockFreeDispatcher().removePresetLoadListener (this);
}

std::unique_ptr<juce::Component> SamplerConnectorPanel::buildConnectedContent (int)
{
    return std::make_unique<juce::Component>();
}

void SamplerConnectorPanel::contentRefreshed()
{
    const auto* container = getParentTile() != nullptr ? getParentTile()->getParentContainer() : nullptr;

    if (container == nullptr)
        return;

    for (auto* content : container->getParentTile()->getContentsInSubtree())
        if (auto* panel = dynamic_cast<PanelWithProcessorConnection*> (content); panel != nullptr && panel->getConnectableTypeId() == juce::Identifier ("StreamingSampler"))
            panel->connectTo (getConnectedProcessor(), 0);
}

void SamplerConnectorPanel::newPresetLoaded()
{
    if (auto* sampler = findFirstProcessorOfType<ModulatorSampler> (getMainController()))
        connectTo (sampler, 0);
}

} // namespace orva
