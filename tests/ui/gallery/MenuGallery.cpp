#include "tests/ui/gallery/Gallery.h"

using namespace orva;

TEST_CASE ("gallery: menus and tooltips")
{
    test::Gallery gallery (480, 240);

    gallery.drawMore = [] (juce::Graphics& g)
    {
        GlobalOrvaLookAndFeel look;

        {
            juce::Graphics::ScopedSaveState state (g);
            g.setOrigin (260, 20);
            g.reduceClipRegion (0, 0, 200, 22);
            look.drawTooltip (g, "The brightness of the tone", 200, 22);
        }

        const juce::Rectangle area (20, 20, 220, 200);
        g.setOrigin (area.getPosition());
        look.drawPopupMenuBackground (g, area.getWidth(), area.getHeight());

        auto items = area.withZeroOrigin().reduced (2);
        const auto draw = [&] (const char* text, bool isActive, bool isHighlighted, bool isTicked, bool hasSubMenu)
        {
            look.drawPopupMenuItem (g, items.removeFromTop (24), false, isActive, isHighlighted, isTicked, hasSubMenu, text, "", nullptr, nullptr);
        };

        look.drawPopupMenuSectionHeader (g, items.removeFromTop (28), "Controllers");
        draw ("Learn MIDI CC", true, false, true, false);
        draw ("Assign MIDI CC", true, true, false, true);
        look.drawPopupMenuItem (g, items.removeFromTop (10), true, false, false, false, false, "", "", nullptr, nullptr);
        draw ("Remove CC 7", true, false, false, false);
        draw ("Not available", false, false, false, true);
    };

    gallery.check ("menus");
}
