#pragma once

#include "ui/presets/PresetBrowserChildComponentBase.h"

namespace orva
{

/** A label whose Return key reports an edit even when the text is as before. It also tells what happens while a person types. */
class NiceLabel : public juce::Label
{
public:
    NiceLabel() = default;

    std::function<void (const juce::String& textSoFar)> onTyping;
    std::function<void()> onReturn, onEscape;

    /** Stores what was typed so far. */
    void finishEditing()                        { hideEditor (false); }

protected:
    juce::TextEditor* createEditorComponent() override;
    void textWasEdited() override;
    void textEditorTextChanged (juce::TextEditor&) override;
    void textEditorReturnKeyPressed (juce::TextEditor&) override;
    void textEditorEscapeKeyPressed (juce::TextEditor&) override;

    bool reportsEdits = true;
};

/** A text field of a preset browser, in its colours. */
class BetterLabel : public NiceLabel,
                    public PresetBrowserChildComponentBase
{
public:
    explicit BetterLabel (PresetBrowser*);
    void update() override;
};

} // namespace orva
