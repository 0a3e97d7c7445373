#pragma once

#include "ui/tiles/FloatingTile.h"

namespace orva
{

/** An icon for each tile beside it, or for those that its layout names; a click shows or hides that tile. */
class VisibilityToggleBar : public FloatingTileContent,
                            public juce::Component
{
public:
    explicit VisibilityToggleBar (FloatingTile* parent);
    ~VisibilityToggleBar() override;

    juce::Identifier getIdentifierForBaseClass() const override     { return "VisibilityToggleBar"; }
    bool showTitleInPresentationMode() const override               { return false; }
    int getFixedWidth() const override                              { return 32; }
    int getFixedHeight() const override                             { return 26; }
    void siblingsChanged() override;

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    class Icon;
    using TilePointer = juce::Component::SafePointer<FloatingTile>;

    FloatingTileContainer* getContainer() const;

    /** False while one of the named tiles doesn't exist. */
    bool findNamedTiles();
    juce::var getControlledIds() const;
    void refreshButtons();
    void addIcon (FloatingTile*);

    juce::StringArray pendingIds;               ///< of tiles that may be created later than the bar
    int alignment = juce::Justification::centred;
    std::vector<TilePointer> controlledTiles;   ///< empty: all beside it
    std::vector<std::unique_ptr<Icon>> icons;
};

} // namespace orva
