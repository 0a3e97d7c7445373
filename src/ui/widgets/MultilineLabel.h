#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** A label whose editor can have several lines, or which hides its text behind asterisks. */
class MultilineLabel : public juce::Label
{
public:
    using juce::Label::Label;

    void setMultiline (bool shouldBeMultiline) noexcept         { multiline = shouldBeMultiline; }
    void setUsePasswordCharacter (bool shouldHideText)          { passwordMode = shouldHideText; repaint(); }

    void paint (juce::Graphics&) override;
    juce::TextEditor* createEditorComponent() override;
    void visibilityChanged() override;

private:
    bool multiline = false, passwordMode = false;
};

} // namespace orva
