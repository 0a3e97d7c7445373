#pragma once

#include <optional>
#include "ui/lookandfeel/PopupLookAndFeel.h"

namespace orva
{

struct EmbeddedFile;

/** The look of the interface unless a script or a picture draws it: knobs, LED buttons and bars.

    A knob wants 128 x 48 pixels; its name and its value stand at its right. */
class GlobalOrvaLookAndFeel : public PopupLookAndFeel
{
public:
    GlobalOrvaLookAndFeel();

    /** The box behind every widget: a gradient between the two item colours of the component, and an outline. Without a
        component it has the default colours. */
    static void drawWidgetBackground (juce::Graphics&, int x, int y, int width, int height, const juce::Component*, bool isHighlighted);

    /** Where the slider stands in its range, from 0 to 1; nothing when the range is empty. */
    static std::optional<double> getProportion (const juce::Slider&);

    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool isHighlighted, bool isDown) override;

    void drawLinearSlider (juce::Graphics&, int x, int y, int width, int height, float sliderPos, float minSliderPos, float maxSliderPos,
                           juce::Slider::SliderStyle, juce::Slider&) override;
    void drawRotarySlider (juce::Graphics&, int x, int y, int width, int height, float proportion, float startAngle, float endAngle,
                           juce::Slider&) override;
    int getSliderThumbRadius (juce::Slider&) override    { return 0; }
    juce::Label* createSliderTextBox (juce::Slider&) override;
    juce::Slider::SliderLayout getSliderLayout (juce::Slider&) override;

protected:
    /** Selects the opacity of pictures: half for a component that can't be used. */
    static void setPictureOpacity (juce::Graphics&, const juce::Component&);
    static void drawFrame (juce::Graphics&, const juce::Image& frame, juce::Rectangle<int> target);

private:
    /** A strip of frames, decoded when it is first drawn: most instances never open an editor. */
    class Strip
    {
    public:
        Strip (const EmbeddedFile& f, int frames) : file (f), numFrames (frames) {}
        juce::Image getFrame (int frame);

    private:
        const EmbeddedFile& file;
        const int numFrames;
        juce::Image image;
    };

    Strip knob, ring, toggle;
};

} // namespace orva
