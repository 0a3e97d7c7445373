#pragma once

#include <juce_core/juce_core.h>

namespace orva::script
{

/** A script's text, kept by everything that was parsed from it. */
struct SourceText : public juce::ReferenceCountedObject
{
    SourceText (const juce::String& code, const juce::String& externalFile) : text (code), fileName (externalFile) {}

    const juce::String text;
    const juce::String fileName;        /**< empty for code that is not read from a file */
};

/** A place in a script. */
struct CodeLocation
{
    juce::ReferenceCountedObjectPtr<SourceText> source;
    int position = 0;                   /**< in bytes from the start of the text */

    struct LineAndColumn { int line = 1, column = 1; };

    /** Both count from 1; columns count characters. */
    LineAndColumn getLineAndColumn() const;

    /** "Sound.js:12:5", as compilers write it. `mainScript` stands for a text without a file. */
    juce::String toString (const juce::String& mainScript) const;

    /** Throws an Error with this place. */
    [[noreturn]] void throwError (const juce::String& message) const;
};

} // namespace orva::script
