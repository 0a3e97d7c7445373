#pragma once

#include <juce_gui_extra/juce_gui_extra.h>
#include "base/icons/PathFactory.h"

namespace snex::jit
{

/** Colours what the compiler tells. */
class CompilerLogTokeniser final : public juce::CodeTokeniser
{
public:
    int readNextToken (juce::CodeDocument::Iterator&) override;
    juce::CodeEditorComponent::ColourScheme getDefaultColourScheme() override;
};

/** Colours listings of machine code. */
class AssemblyTokeniser final : public juce::CodeTokeniser
{
public:
    int readNextToken (juce::CodeDocument::Iterator&) override;
    juce::CodeEditorComponent::ColourScheme getDefaultColourScheme() override;
};

class SnexPathFactory final : public orva::PathFactory
{
public:
    juce::String getId() const override         { return "Snex"; }
    juce::Path createPath (const juce::String& name) const override;
};

} // namespace snex::jit
