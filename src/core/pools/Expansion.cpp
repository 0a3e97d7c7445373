#include "core/pools/Expansion.h"

namespace orva
{

static constexpr struct { const char* name; const char* infoFile; } expansionTypes[]
{
    { "FileBased",    "expansion_info.xml" },
    { "Intermediate", "info.oxi" },
    { "Encrypted",    "info.oxp" }
};

Expansion::Expansion (MainController* controller, const juce::File& expansionFolder)
    : FileHandlerBase (controller),
      root (expansionFolder)
{
}

juce::String Expansion::getName() const
{
    return data["Name"].toString();
}

juce::String Expansion::getWildcard() const
{
    return "{EXP::" + getName() + "}";
}

bool Expansion::isExpansionFolder (const juce::File& folder)
{
    for (int type = FileBased; type <= Encrypted; ++type)
        if (getInfoFile (folder, (ExpansionType) type).existsAsFile())
            return true;

    return false;
}

juce::String Expansion::getTypeName (ExpansionType type)
{
    return juce::isPositiveAndBelow ((int) type, (int) std::size (expansionTypes)) ? expansionTypes[type].name : "";
}

juce::File Expansion::getInfoFile (const juce::File& folder, ExpansionType type)
{
    return folder.getChildFile (expansionTypes[type].infoFile);
}

} // namespace orva
