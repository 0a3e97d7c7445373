#pragma once

#include <juce_gui_extra/juce_gui_extra.h>

namespace orva
{

/** Colours the script language in code editors and on pages. */
class JavascriptTokeniser : public juce::CodeTokeniser
{
public:
    int readNextToken (juce::CodeDocument::Iterator& source) override;
    juce::CodeEditorComponent::ColourScheme getDefaultColourScheme() override;
};

} // namespace orva
