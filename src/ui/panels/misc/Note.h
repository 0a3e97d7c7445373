#pragma once

#include "ui/lookandfeel/PopupLookAndFeel.h"
#include "ui/tiles/FloatingTileContent.h"

namespace orva
{

/** A text of the layout. No project would keep what users typed here. */
class Note : public FloatingTileContent,
             public juce::Component
{
public:
    explicit Note (FloatingTile* parent);
    ~Note() override                                                { editor.setLookAndFeel (nullptr); }

    juce::Identifier getIdentifierForBaseClass() const override     { return "Note"; }
    int getFixedHeight() const override                             { return 150; }
    void settingsLoaded (const juce::var&) override;
    void resized() override                                         { editor.setBounds (getPanelBounds()); }

private:
    PopupLookAndFeel look;
    juce::TextEditor editor;
};

} // namespace orva
