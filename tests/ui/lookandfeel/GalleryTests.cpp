#include <doctest/doctest.h>

#include "tests/support/Pictures.h"
#include "tests/ui/WidgetTestInstance.h"
#include "ui/lookandfeel/AlertWindowLookAndFeel.h"
#include "ui/lookandfeel/BlackTextButtonLookAndFeel.h"
#include "ui/lookandfeel/FilmstripLookAndFeel.h"
#include "ui/lookandfeel/TableHeaderLookAndFeel.h"
#include "ui/widgets/OvComboBox.h"
#include "ui/widgets/OvSlider.h"
#include "ui/widgets/OvToggleButton.h"

namespace orva
{

namespace
{
    /** Shows every control in its states. */
    struct Gallery : public juce::Component
    {
        Gallery()
        {
            setSize (760, 560);
            addKnobs();
            addBars();
            addButtonsAndBoxes();
            addDialogControls();
        }

        ~Gallery() override
        {
            for (auto& child : children)
                child->setLookAndFeel (nullptr);
        }

        void paint (juce::Graphics& g) override
        {
            g.fillAll (juce::Colour (0xff2a2a2a));
            drawMenu (g, { 20, 330, 220, 200 });

            GlobalOrvaLookAndFeel look;
            juce::Graphics::ScopedSaveState state (g);
            g.setOrigin (20, 290);
            g.reduceClipRegion (0, 0, 200, 22);
            look.drawTooltip (g, "The brightness of the tone", 200, 22);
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

        void addKnobs()
        {
            const auto style = juce::Slider::RotaryHorizontalVerticalDrag;
            addSlider ({ 20, 20, 128, 48 }, "Volume", style, SliderMode::Decibel, -100.0);
            addSlider ({ 160, 20, 128, 48 }, "Cutoff", style, SliderMode::Frequency, 1500.0);
            addSlider ({ 300, 20, 128, 48 }, "Mix", style, SliderMode::NormalizedPercentage, 1.0);
            addSlider ({ 440, 20, 128, 48 }, "Disabled", style, SliderMode::Time, 1000.0).setEnabled (false);
            addSlider ({ 580, 20, 128, 48 }, "Macro", style, SliderMode::TempoSync, 5.0).connectToMacro (2);
        }

        void addBars()
        {
            addSlider ({ 20, 90, 200, 24 }, "Bar", juce::Slider::LinearBar, SliderMode::Linear, 0.4);
            addSlider ({ 240, 90, 200, 24 }, "Disabled bar", juce::Slider::LinearBar, SliderMode::Linear, 0.4).setEnabled (false);
            addSlider ({ 580, 90, 24, 120 }, "Fader", juce::Slider::LinearBarVertical, SliderMode::Linear, 0.7);

            auto& range = addSlider ({ 20, 130, 200, 24 }, "Range", juce::Slider::TwoValueHorizontal, SliderMode::Linear, 0.0);
            range.setTextBoxStyle (juce::Slider::NoTextBox, false, 0, 0);
            range.setMinAndMaxValues (0.25, 0.75, juce::dontSendNotification);
        }

        void addButtonsAndBoxes()
        {
            auto addButton = [this] (juce::Rectangle<int> area, const char* text, bool isOn) -> OvToggleButton&
            {
                auto& button = add<OvToggleButton> (area, text);
                button.setup (&instance.sine, SineSynth::UseFreqRatio, text);
                button.setButtonText (text);
                button.setToggleState (isOn, juce::dontSendNotification);
                return button;
            };

            addButton ({ 20, 180, 128, 32 }, "Off", false);
            addButton ({ 160, 180, 128, 32 }, "On", true);
            addButton ({ 300, 180, 128, 32 }, "Disabled", true).setEnabled (false);

            auto& box = add<OvComboBox> (juce::Rectangle (20, 230, 128, 32), "Type");
            box.setup (&instance.sine, SineSynth::SemiTones, "Type");
            box.addItemList ({ "Low Pass", "High Pass" }, 1);
            box.setSelectedId (2, juce::dontSendNotification);

            auto& empty = add<OvComboBox> (juce::Rectangle (160, 230, 128, 32), "Empty");
            empty.setup (&instance.sine, SineSynth::SemiTones, "Empty");
            empty.setTextWhenNothingSelected ("Choose a type");
        }

        void addDialogControls()
        {
            auto& text = add<juce::TextButton> (juce::Rectangle (300, 230, 128, 28), "Refresh");
            text.setLookAndFeel (&blackButtons);

            auto& ticked = add<juce::ToggleButton> (juce::Rectangle (300, 270, 160, 26), "Use this");
            ticked.setToggleState (true, juce::dontSendNotification);
            ticked.setLookAndFeel (&blackButtons);
            add<juce::ToggleButton> (juce::Rectangle (300, 300, 160, 26), "Not this").setLookAndFeel (&blackButtons);

            add<juce::TextButton> (juce::Rectangle (480, 230, 128, 32), "OK").setLookAndFeel (&alertLook);
            add<juce::ProgressBar> (juce::Rectangle (480, 280, 200, 24), progress).setLookAndFeel (&alertLook);
        }

        /** Menus open windows, which a test doesn't have. */
        void drawMenu (juce::Graphics& g, juce::Rectangle<int> area)
        {
            GlobalOrvaLookAndFeel look;
            juce::Graphics::ScopedSaveState state (g);
            g.setOrigin (area.getPosition());
            look.drawPopupMenuBackground (g, area.getWidth(), area.getHeight());

            auto items = juce::Rectangle (area.getWidth(), area.getHeight()).reduced (2);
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
        }

        test::WidgetTestInstance instance;
        BlackTextButtonLookAndFeel blackButtons;
        AlertWindowLookAndFeel alertLook;
        double progress = 0.4;
        std::vector<std::unique_ptr<juce::Component>> children;
    };
}

TEST_CASE ("The framework's controls look as they did")
{
    Gallery gallery;

    // Knobs lay out their text in the first paint.
    gallery.createComponentSnapshot (gallery.getLocalBounds());
    test::checkPicture (gallery.createComponentSnapshot (gallery.getLocalBounds()), "ui/data/gallery.png");
    test::checkPicture (gallery.createComponentSnapshot (gallery.getLocalBounds(), true, 2.0f), "ui/data/gallery-200.png");
}

} // namespace orva
