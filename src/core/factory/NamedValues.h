#pragma once

#include <span>
#include <juce_core/juce_core.h>

namespace orva
{

/** An attribute whose numbers each mean something of their own, such as the mode of a filter. Completion and the check of instruments
    ask here, and INSTRUMENTS.md shows the whole list. */
struct NamedValues
{
    juce::StringArray modules, attributes;          // the types of modules, and what presets and scripts call the attribute
    std::vector<std::pair<int, juce::String>> values;
    juce::String switchedBy;                        // they mean this only while that attribute is on

    bool contains (int value) const;

    /** "0 = LowPass, 1 = HighPass" */
    juce::String describe() const;

    static std::span<const NamedValues> getAll();

    /** Null for an attribute that is an amount. */
    static const NamedValues* find (const juce::String& module, const juce::String& attribute);
};

} // namespace orva
