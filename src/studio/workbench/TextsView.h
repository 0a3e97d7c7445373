#pragma once

#include "studio/workbench/EditedInstrument.h"

namespace orva
{

/** The callbacks of a script module and the files that scripts include, one at a time. */
class TextsView : public juce::Component
{
public:
    TextsView (EditedInstrument&, JavascriptProcessor&);
    ~TextsView() override;

    void resized() override;

private:
    void showText (int index);

    std::vector<std::pair<juce::String, juce::CodeDocument*>> texts;
    juce::ComboBox menu;
    std::unique_ptr<juce::CodeTokeniser> tokeniser;
    std::unique_ptr<juce::CodeEditorComponent> editor;
    const float fontSize;
};

} // namespace orva
