#pragma once

#include <span>
#include <vector>
#include "core/tree/Attribute.h"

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

    /** The rows of a module's table. */
    void addParameters (std::span<const Attribute> attributes)
    {
        for (const auto& a : attributes)
            parameters.push_back ({ a.index, a.id, a.name, a.helpText });
    }

    juce::String title, description;
    std::vector<Entry> parameters, chains;
};

} // namespace orva
