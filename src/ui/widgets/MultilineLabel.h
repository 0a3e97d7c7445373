#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** A label whose editor can have several lines, or which hides its text behind asterisks.

    One that can be edited and appears while the interface is open waits for what the user types. It tells its listeners when he
    leaves it, even if he left the text as it was (with Escape, for instance), so that a script can hide it again. */
class MultilineLabel : public juce::Label
{
public:
    using juce::Label::Label;

    void setMultiline (bool shouldBeMultiline) noexcept         { multiline = shouldBeMultiline; }
    void setUsePasswordCharacter (bool shouldHideText)          { passwordMode = shouldHideText; repaint(); }

    void paint (juce::Graphics&) override;
    juce::TextEditor* createEditorComponent() override;
    void visibilityChanged() override;

protected:
    void editorShown (juce::TextEditor*) override;
    void editorAboutToBeHidden (juce::TextEditor*) override;

private:
    std::optional<juce::String> textOnAppearing;
    bool multiline = false, passwordMode = false;
};

} // namespace orva
