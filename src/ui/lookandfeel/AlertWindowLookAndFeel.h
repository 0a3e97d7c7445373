#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

class MainController;

/** Dialogs and message boxes: a flat, dark ground with light buttons. */
class AlertWindowLookAndFeel : public juce::LookAndFeel_V3
{
public:
    AlertWindowLookAndFeel();

    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool isHighlighted, bool isDown) override;
    juce::Font getTextButtonFont (juce::TextButton&, int buttonHeight) override;
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;

    void drawAlertBox (juce::Graphics&, juce::AlertWindow&, const juce::Rectangle<int>& textArea, juce::TextLayout&) override;
    juce::Font getAlertWindowTitleFont() override;
    juce::Font getAlertWindowMessageFont() override;
    juce::Font getAlertWindowFont() override;

    void drawProgressBar (juce::Graphics&, juce::ProgressBar&, int width, int height, double progress, const juce::String& text) override;
    static void drawProgress (juce::Graphics&, int width, int height, double progress, const juce::String& text);
    void drawPopupMenuBackground (juce::Graphics&, int width, int height) override;
    juce::Font getPopupMenuFont() override;
    juce::Font getComboBoxFont (juce::ComboBox&) override;

    /** The same ground for dialogs that are no windows. */
    static void drawDialogBackground (juce::Graphics&, juce::Rectangle<int> area, const juce::String& title);

    static constexpr int titleHeight = 37;
    static inline const juce::Colour dark { 0xff252525 }, bright { 0xffaaaaaa };
};

/** The look of an instance's dialogs: the one above, unless its script draws the interface. */
std::unique_ptr<juce::LookAndFeel> createAlertWindowLookAndFeel (MainController&);

} // namespace orva
