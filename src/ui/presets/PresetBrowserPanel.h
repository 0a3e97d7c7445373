#pragma once

#include "ui/presets/PresetBrowser.h"
#include "ui/tiles/FloatingTileContent.h"

namespace orva
{

/** A preset browser in the interface's layout, drawn by the instrument's script if it has one that draws. */
class PresetBrowserPanel : public FloatingTileContent,
                           public juce::Component
{
public:
    explicit PresetBrowserPanel (FloatingTile* parent);
    ~PresetBrowserPanel() override;

    juce::Identifier getIdentifierForBaseClass() const override     { return "PresetBrowser"; }
    bool showTitleInPresentationMode() const override               { return false; }
    void settingsLoaded (const juce::var&) override;
    void resized() override;
    void parentHierarchyChanged() override;

    PresetBrowser& getBrowser() noexcept                            { return browser; }

private:
    PresetBrowser::Options options;
    std::unique_ptr<juce::LookAndFeel> scriptedLook;
    PresetBrowser browser;
};

} // namespace orva
