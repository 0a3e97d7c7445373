#include "ui/documentation/MarkdownPreviewPanel.h"
#include "core/controller/MainController.h"
#include "ui/documentation/ProjectDocDatabaseHolder.h"
#include "ui/tiles/FloatingTile.h"

namespace orva
{

MarkdownPreviewPanel::MarkdownPreviewPanel (FloatingTile* parent) : FloatingTileContent (parent)
{
    setDefaultPanelColour (PanelColourId::bgColour, juce::Colours::transparentBlack);
    setDefaultPanelColour (PanelColourId::textColour, juce::Colours::white);
    setDefaultPanelColour (PanelColourId::itemColour1, juce::Colour (0xff90ffb1));
    setDefaultPanelColour (PanelColourId::itemColour2, juce::Colour (0xff708090));
    setDefaultPanelColour (PanelColourId::itemColour3, juce::Colour (0xff222222));

    addSetting ("ShowToc", true, showToc).isWrittenAtDefault = false;
    addSetting ("ShowSearch", true, showSearch).isWrittenAtDefault = false;
    addSetting ("ShowBack", true, showBack).isWrittenAtDefault = false;
    addSetting ("BoldFontName", "", boldFontName).isWrittenAtDefault = false;
    addSetting ("FixTocWidth", -1, fixTocWidth).isWrittenAtDefault = false;
    addSetting ("StartURL", "/", startURL).isWrittenAtDefault = false;
    addSetting ("ServerUpdateURL", "", serverUpdateURL).isWrittenAtDefault = false;
}

int MarkdownPreviewPanel::getViewOptions() const
{
    using Options = MarkdownPreview::ViewOptions;
    return Options::Edit | (showSearch ? Options::Topbar | Options::Search : 0) | (showBack ? Options::Topbar | Options::Back : 0) | (showToc ? Options::Toc : 0);
}

void MarkdownPreviewPanel::settingsLoaded (const juce::var&)
{
    auto* controller = getMainController();
    auto* holder = controller != nullptr ? controller->getProjectDocHolder() : nullptr;

    if (holder == nullptr)
        return;

    MarkdownStyleData style;
    style.font = getFont();
    style.fontSize = style.font.getHeight();
    style.textColour = style.codeColour = findPanelColour (PanelColourId::textColour);
    style.headlineColour = findPanelColour (PanelColourId::itemColour1);
    style.linkColour = findPanelColour (PanelColourId::itemColour2);
    style.backgroundColour = findPanelColour (PanelColourId::bgColour);
    style.useSpecialBoldFont = boldFontName.isNotEmpty();

    if (style.useSpecialBoldFont)
        style.boldFont = controller->getFontFromString (boldFontName, style.fontSize);

    if (preview == nullptr)
    {
        preview = std::make_unique<MarkdownPreview> (*controller, *holder);
        addAndMakeVisible (*preview);
    }
    else
    {
        holder->rebuildDatabase();
    }

    preview->setViewOptions (getViewOptions());
    preview->setTocWidth (fixTocWidth);
    preview->setTocColour (findPanelColour (PanelColourId::itemColour3));
    preview->setStyleData (style);
    preview->openLink ({ {}, startURL });
    visibilityChanged();
    resized();
}

void MarkdownPreviewPanel::visibilityChanged()
{
    if (preview == nullptr || ! isVisible() || ! juce::URL::isProbablyAWebsiteURL (serverUpdateURL))
        return;

    if (auto* holder = dynamic_cast<ProjectDocDatabaseHolder*> (&preview->getHolder()))
        holder->setDocumentationSources (juce::URL (serverUpdateURL));
}

void MarkdownPreviewPanel::paint (juce::Graphics& g)
{
    g.fillAll (findPanelColour (PanelColourId::bgColour));
}

void MarkdownPreviewPanel::resized()
{
    if (preview != nullptr && getParentTile() != nullptr)
        preview->setBounds (getParentTile()->getContentBounds());
}

} // namespace orva
