#pragma once

#include <juce_core/juce_core.h>

namespace snex::jit::ParserHelpers
{

/** A place in a program's text. */
struct CodeLocation
{
    /** Ends a compile: what is wrong, and where. */
    struct Error;

    explicit CodeLocation (const juce::String& text = {}) : program (text), location (program.getCharPointer()) {}

    [[noreturn]] void throwError (const juce::String& message) const;

    /** Goes on to a later place. */
    void moveTo (const char* place) noexcept;

    /** Counted from 1. */
    int getLineNumber() const noexcept      { return line; }

    juce::String program;
    juce::String::CharPointerType location;

private:
    int line = 1;
};

struct CodeLocation::Error
{
    /** "Line 3: ..." */
    juce::String toString() const;

    juce::String errorMessage;
    CodeLocation location;
};

} // namespace snex::jit::ParserHelpers

namespace snex::jit
{
using ParserHelpers::CodeLocation;
}
