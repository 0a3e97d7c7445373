#pragma once

#include "tests/support/Pictures.h"
#include "tests/ui/WidgetTestInstance.h"
#include "ui/lookandfeel/GlobalOrvaLookAndFeel.h"
#include "ui/widgets/OvSlider.h"

#include <doctest/doctest.h>

namespace orva::test
{

/** A board that shows the controls of one topic in their states. Each topic is a test with a picture of its own:

        Gallery gallery (640, 80);
        gallery.addSlider ({ 20, 20, 128, 48 }, "Volume", juce::Slider::RotaryHorizontalVerticalDrag, SliderMode::Decibel, 0.0);
        gallery.check ("knobs");    // tests/ui/data/gallery/knobs.png, and its double size beside it
*/
class Gallery : public juce::Component
{
public:
    Gallery (int width, int height)    { setSize (width, height); }

    /** Looks that are used here must outlive the gallery. */
    ~Gallery() override
    {
        for (auto& child : children)
            child->setLookAndFeel (nullptr);
    }

    template <typename Widget, typename... Arguments>
    Widget& add (juce::Rectangle<int> area, Arguments&&... arguments)
    {
        auto widget = std::make_unique<Widget> (std::forward<Arguments> (arguments)...);
        auto& result = *widget;
        addAndMakeVisible (result);
        result.setBounds (area);
        children.push_back (std::move (widget));
        return result;
    }

    OvSlider& addSlider (juce::Rectangle<int> area, const char* name, juce::Slider::SliderStyle style, SliderMode mode, double value)
    {
        auto& slider = add<OvSlider> (area, name);
        slider.setup (&instance.sine, SineSynth::SaturationAmount, name);
        slider.setSliderStyle (style);
        slider.setMode (mode);
        slider.setValue (value, juce::dontSendNotification);
        return slider;
    }

    void check (const juce::String& topic)
    {
        // Knobs lay out their text in the first paint.
        createComponentSnapshot (getLocalBounds());
        checkPicture (createComponentSnapshot (getLocalBounds()), "ui/data/gallery/" + topic + ".png");
        checkPicture (createComponentSnapshot (getLocalBounds(), true, 2.0f), "ui/data/gallery/" + topic + "-200.png");
    }

    void paint (juce::Graphics& g) override
    {
        g.fillAll (juce::Colour (0xff2a2a2a));

        if (drawMore)
            drawMore (g);
    }

    /** For what only a window shows, which a test doesn't have. */
    std::function<void (juce::Graphics&)> drawMore;

    WidgetTestInstance instance;

private:
    std::vector<std::unique_ptr<juce::Component>> children;
};

} // namespace orva::test
