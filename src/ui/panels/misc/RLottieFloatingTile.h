#pragma once

#include "core/controller/MainController.h"
#include "ui/tiles/FloatingTileContent.h"
#include "ui/widgets/RLottieDevComponent.h"

namespace orva
{

/** Prepares vector animations for scripts. */
class RLottieFloatingTile : public FloatingTileContent,
                            public juce::Component
{
public:
    explicit RLottieFloatingTile (FloatingTile* parent) : FloatingTileContent (parent), tool (RLottieManager::getOrCreate (getMainController()))
    {
        addAndMakeVisible (tool);
    }

    juce::Identifier getIdentifierForBaseClass() const override     { return "RLottieDevPanel"; }
    void resized() override                                         { tool.setBounds (getPanelBounds()); }

private:
    RLottieDevComponent tool;
};

} // namespace orva
