#include "tests/ui/gallery/Gallery.h"
#include "ui/lookandfeel/AlertWindowLookAndFeel.h"
#include "ui/lookandfeel/BlackTextButtonLookAndFeel.h"

using namespace orva;

TEST_CASE ("gallery: controls of dialogs")
{
    BlackTextButtonLookAndFeel blackButtons;
    AlertWindowLookAndFeel alertLook;
    double progress = 0.4;
    test::Gallery gallery (420, 136);

    gallery.add<juce::TextButton> (juce::Rectangle (20, 20, 128, 28), "Refresh").setLookAndFeel (&blackButtons);

    auto& ticked = gallery.add<juce::ToggleButton> (juce::Rectangle (20, 60, 160, 26), "Use this");
    ticked.setToggleState (true, juce::dontSendNotification);
    ticked.setLookAndFeel (&blackButtons);
    gallery.add<juce::ToggleButton> (juce::Rectangle (20, 90, 160, 26), "Not this").setLookAndFeel (&blackButtons);

    gallery.add<juce::TextButton> (juce::Rectangle (200, 20, 128, 32), "OK").setLookAndFeel (&alertLook);
    gallery.add<juce::ProgressBar> (juce::Rectangle (200, 70, 200, 24), progress).setLookAndFeel (&alertLook);

    gallery.check ("dialogs");
}
