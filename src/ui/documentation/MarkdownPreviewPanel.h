#pragma once

#include "ui/documentation/MarkdownPreview.h"
#include "ui/tiles/FloatingTileContent.h"

namespace orva
{

/** The documentation of the instrument as a panel of its interface. */
class MarkdownPreviewPanel : public juce::Component,
                             public FloatingTileContent
{
public:
    explicit MarkdownPreviewPanel (FloatingTile* parent);

    juce::Identifier getIdentifierForBaseClass() const override     { return "MarkdownPanel"; }

    void visibilityChanged() override;
    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void settingsLoaded (const juce::var&) override;
    int getViewOptions() const;

    bool showToc = true, showSearch = true, showBack = true;
    juce::String boldFontName, startURL, serverUpdateURL;
    int fixTocWidth = -1;
    std::unique_ptr<MarkdownPreview> preview;
};

} // namespace orva
