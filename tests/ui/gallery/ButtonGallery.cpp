#include "tests/ui/gallery/Gallery.h"
#include "ui/widgets/OvComboBox.h"
#include "ui/widgets/OvToggleButton.h"

using namespace orva;

TEST_CASE ("gallery: buttons and boxes")
{
    test::Gallery gallery (448, 122);
    auto& module = gallery.instance.sine;

    const auto addButton = [&] (int x, const char* text, bool isOn) -> OvToggleButton&
    {
        auto& button = gallery.add<OvToggleButton> (juce::Rectangle (x, 20, 128, 32), text);
        button.setup (&module, SineSynth::UseFreqRatio, text);
        button.setButtonText (text);
        button.setToggleState (isOn, juce::dontSendNotification);
        return button;
    };

    addButton (20, "Off", false);
    addButton (160, "On", true);
    addButton (300, "Disabled", true).setEnabled (false);

    auto& box = gallery.add<OvComboBox> (juce::Rectangle (20, 70, 128, 32), "Type");
    box.setup (&module, SineSynth::SemiTones, "Type");
    box.addItemList ({ "Low Pass", "High Pass" }, 1);
    box.setSelectedId (2, juce::dontSendNotification);

    auto& empty = gallery.add<OvComboBox> (juce::Rectangle (160, 70, 128, 32), "Empty");
    empty.setup (&module, SineSynth::SemiTones, "Empty");
    empty.setTextWhenNothingSelected ("Choose a type");

    gallery.check ("buttons");
}
