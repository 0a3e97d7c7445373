#pragma once

#include <juce_gui_extra/juce_gui_extra.h>

namespace orva
{

/** Dims all that stands in a snippet from "{" to the end of its line. */
class SnippetTokeniser : public juce::CodeTokeniser
{
public:
    int readNextToken (juce::CodeDocument::Iterator& source) override
    {
        if (source.nextChar() != '{')
            return 0;

        source.skipToEndOfLine();
        return 1;
    }

    juce::CodeEditorComponent::ColourScheme getDefaultColourScheme() override
    {
        juce::CodeEditorComponent::ColourScheme scheme;
        scheme.set ("normal", juce::Colour (0xffaaaaaa));
        scheme.set ("content", juce::Colour (0xff555555));
        return scheme;
    }
};

} // namespace orva
