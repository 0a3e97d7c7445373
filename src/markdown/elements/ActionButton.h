#pragma once

#include "markdown/elements/Element.h"

namespace orva
{

/** A button that follows a link */
class MarkdownParser::ActionButton : public Element
{
public:
    ActionButton (MarkdownParser&, const juce::String& buttonText, const juce::String& link);
    ~ActionButton() override;

    void draw (juce::Graphics&, juce::Rectangle<float>) override    {}
    int getTopMargin() const override                               { return 20; }
    juce::Component* createComponent (int maxWidth) override;
    juce::String getTextForSearch() const override                  { return text; }

private:
    class ButtonLookAndFeel;

    float layOut (float) override                                   { return (float) getButtonHeight(); }
    int getButtonHeight() const                                     { return (int) parent.getStyleData().fontSize + 20; }

    const juce::String text;
    std::unique_ptr<ButtonLookAndFeel> lookAndFeel;
    std::unique_ptr<juce::TextButton> button;
};

} // namespace orva
