#pragma once

#include "scripting/engine/ScriptEnvironment.h"
#include "scripting/engine/root/OrvaSpecialData.h"

namespace orva::script
{

/** The target of an include statement: a file for an absolute path, else a script that is embedded in the project. */
struct IncludeFile
{
    /** From the text in the statement; "{DEVICE}" in it stands for the kind of device. */
    explicit IncludeFile (const juce::String& nameInScript);

    bool isIn (const std::vector<IncludeRecord>&) const;

    /** Nothing when there is no such script. */
    std::optional<juce::String> loadText (const ScriptEnvironment&) const;

    const juce::String name;

    /** Only for a path. */
    const juce::File file;
};

} // namespace orva::script
