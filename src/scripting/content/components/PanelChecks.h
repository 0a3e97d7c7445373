#pragma once

#include "core/tree/Processor.h"

namespace orva
{

/** What the panels of tiles are, for scripts that describe them without seeing one. */
namespace PanelChecks
{
    const juce::StringArray& getTypes();

    /** Whether panels of that type can show the module. */
    bool canShow (const juce::String& type, const Processor&);

    /** Complains about mistakes in the description of a panel, and of those within it. One without a type only changes a panel of the given one. */
    void check (const juce::var& description, MainController&, const juce::String& type = {});
}

} // namespace orva
