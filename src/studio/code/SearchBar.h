#pragma once

#include "ui/lookandfeel/BlackTextButtonLookAndFeel.h"

namespace orva
{

/** Finds and replaces a text in a code editor, on which it lies. Return goes to the next place, Escape closes it. */
class SearchBar : public juce::Component
{
public:
    explicit SearchBar (juce::CodeEditorComponent&);
    ~SearchBar() override;

    /** Shows it, with the selected text. */
    void open();

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void addButton (juce::TextButton&, void (SearchBar::*) ());
    void close();
    void findNext();

    /** Replaces the selected text if it is the wanted one, and goes to the next. */
    void replace();

    /** Can be undone in one step. */
    void replaceAll();

    juce::CodeEditorComponent& editor;
    BlackTextButtonLookAndFeel buttonLook;      // outlives the buttons
    juce::TextEditor wanted, replacement;
    juce::TextButton nextButton { "Next" }, replaceButton { "Replace" }, allButton { "All" };
    juce::Label result;
};

} // namespace orva
