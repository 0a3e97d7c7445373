#include "tests/ui/gallery/Gallery.h"

using namespace orva;

TEST_CASE ("gallery: sliders")
{
    test::Gallery gallery (728, 230);

    const auto knob = juce::Slider::RotaryHorizontalVerticalDrag;
    gallery.addSlider ({ 20, 20, 128, 48 }, "Volume", knob, SliderMode::Decibel, -100.0);
    gallery.addSlider ({ 160, 20, 128, 48 }, "Cutoff", knob, SliderMode::Frequency, 1500.0);
    gallery.addSlider ({ 300, 20, 128, 48 }, "Mix", knob, SliderMode::NormalizedPercentage, 1.0);
    gallery.addSlider ({ 440, 20, 128, 48 }, "Disabled", knob, SliderMode::Time, 1000.0).setEnabled (false);
    gallery.addSlider ({ 580, 20, 128, 48 }, "Macro", knob, SliderMode::TempoSync, 5.0).connectToMacro (2);

    gallery.addSlider ({ 20, 90, 200, 24 }, "Bar", juce::Slider::LinearBar, SliderMode::Linear, 0.4);
    gallery.addSlider ({ 240, 90, 200, 24 }, "Disabled bar", juce::Slider::LinearBar, SliderMode::Linear, 0.4).setEnabled (false);
    gallery.addSlider ({ 580, 90, 24, 120 }, "Fader", juce::Slider::LinearBarVertical, SliderMode::Linear, 0.7);

    auto& range = gallery.addSlider ({ 20, 130, 200, 24 }, "Range", juce::Slider::TwoValueHorizontal, SliderMode::Linear, 0.0);
    range.setTextBoxStyle (juce::Slider::NoTextBox, false, 0, 0);
    range.setMinAndMaxValues (0.25, 0.75, juce::dontSendNotification);

    gallery.check ("sliders");
}
