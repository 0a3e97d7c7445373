#pragma once

#include "core/threads/LockFreeDispatcher.h"
#include "ui/lookandfeel/BlackTextButtonLookAndFeel.h"
#include "ui/tiles/FloatingTileContent.h"

namespace orva
{

class ScriptContentComponent;

/** The interface that the instrument's script declares. It is built anew with every preset of the instrument. */
class InterfaceContentPanel : public FloatingTileContent,
                              public juce::Component,
                              public juce::TooltipClient,
                              private LockFreeDispatcher::PresetLoadListener
{
public:
    explicit InterfaceContentPanel (FloatingTile* parent);
    ~InterfaceContentPanel() override;

    juce::Identifier getIdentifierForBaseClass() const override     { return "InterfacePanel"; }

    /** Null when no script declares an interface. */
    ScriptContentComponent* getInterface() const noexcept           { return content.get(); }

    /** The script's tooltip of the whole interface, for places without a control. */
    juce::String getTooltip() override;

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    /** Returns whether there is an interface now. */
    bool buildInterfaceContent();
    void newPresetLoaded() override;

    BlackTextButtonLookAndFeel buttonLookAndFeel;
    std::unique_ptr<juce::TextButton> refreshButton;    ///< only when there was no interface at first
    std::unique_ptr<ScriptContentComponent> content;
};

} // namespace orva
