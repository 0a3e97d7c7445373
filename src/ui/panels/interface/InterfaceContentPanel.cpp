#include "ui/panels/interface/InterfaceContentPanel.h"

#include "base/text/EmbeddedFonts.h"
#include "core/controller/MainController.h"
#include "scripting/processors/JavascriptMidiProcessor.h"
#include "ui/wrappers/ScriptContentComponent.h"

namespace orva
{

InterfaceContentPanel::InterfaceContentPanel (FloatingTile* parent) : FloatingTileContent (parent)
{
    setDefaultPanelColour (PanelColourId::bgColour, juce::Colours::black);
    setOpaque (true);

    if (! buildInterfaceContent())
    {
        refreshButton = std::make_unique<juce::TextButton> ("Refresh");
        refreshButton->setLookAndFeel (&buttonLookAndFeel);
        refreshButton->onClick = [this]
        {
            buildInterfaceContent();
            resized();
        };
        addAndMakeVisible (*refreshButton);
    }

    getMainController()->getLockFreeDispatcher().addPresetLoadListener (this);
}

InterfaceContentPanel::~InterfaceContentPanel()
{
    getMainController()->getLockFreeDispatcher().removePresetLoadListener (this);

    if (refreshButton != nullptr)
        refreshButton->setLookAndFeel (nullptr);
}

bool InterfaceContentPanel::buildInterfaceContent()
{
    if (content != nullptr)
        return true;

    if (getParentTile()->isPartOfInterface())
        return false;

    const auto scripts = JavascriptMidiProcessor::findFrontModules (*getMainController());

    if (scripts.empty())
        return false;

    content = std::make_unique<ScriptContentComponent> (scripts.front());
    addAndMakeVisible (*content);

    if (refreshButton != nullptr)
        refreshButton->setVisible (false);

    repaint();
    return true;
}

void InterfaceContentPanel::newPresetLoaded()
{
    content.reset();
    buildInterfaceContent();
    resized();
    repaint();
}

juce::String InterfaceContentPanel::getTooltip()
{
    auto* script = content != nullptr ? content->getScriptProcessor() : nullptr;
    return script != nullptr ? script->getScriptingContent()->getContentTooltip() : juce::String();
}

//==============================================================================
void InterfaceContentPanel::resized()
{
    if (content != nullptr)
        content->setBounds (getLocalBounds());
    else if (refreshButton != nullptr)
        refreshButton->setBounds (getLocalBounds().withSizeKeepingCentre (200, 30));
}

void InterfaceContentPanel::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colours::black);

    if (content != nullptr)
        return;

    g.setColour (juce::Colours::white);
    g.setFont (EmbeddedFonts::getBoldFont (14.0f));
    g.drawText ("No interface found", getLocalBounds().removeFromTop (40), juce::Justification::centred);
}

} // namespace orva
