#pragma once

#include <vector>
#include <juce_core/juce_core.h>

namespace orva
{

/** Help texts of a module type: what it is, its parameters and its internal chains. */
class ProcessorDocumentation
{
public:
    struct Entry
    {
        int index;
        juce::Identifier id;
        juce::String name, helpText;
    };

    virtual ~ProcessorDocumentation() = default;

    juce::String title, description;
    std::vector<Entry> parameters, chains;
};

} // namespace orva
