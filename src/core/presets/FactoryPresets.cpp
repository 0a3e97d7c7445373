#include "core/presets/FactoryPresets.h"
#include "base/system/FileReplacement.h"
#include "core/presets/PresetBrowserFileHelpers.h"

namespace orva
{

static juce::Result extractInto (const juce::ValueTree& collection, const juce::File& folder)
{
    if (const auto created = folder.createDirectory(); created.failed())
        return juce::Result::fail ("Presets can't be kept in " + folder.getParentDirectory().getFullPathName() + ": " + created.getErrorMessage());

    for (const auto& entry : collection)
    {
        const auto name = entry["FileName"].toString();

        if (name.isEmpty())
            continue;

        if (entry["isDirectory"])
        {
            if (const auto extracted = extractInto (entry, folder.getChildFile (name)); extracted.failed())
                return extracted;

            continue;
        }

        const auto xml = entry.getChild (0).createXml();
        const auto file = folder.getChildFile (name + PresetBrowserFileHelpers::extension);

        if (xml == nullptr || ! PresetBrowserFileHelpers::writePreset (file, *xml))
            return juce::Result::fail ("The preset " + file.getFullPathName() + " can't be written.");
    }

    return juce::Result::ok();
}

juce::Result extractFactoryPresets (const juce::ValueTree& collection, const juce::File& newFolder)
{
    if (newFolder.isDirectory())
        return juce::Result::ok();

    if (! collection.isValid())
        return juce::Result::fail ("The factory presets can't be read.");

    // The folder appears only when it is complete.
    const auto unfinished = newFolder.getSiblingFile (newFolder.getFileName() + "." + juce::Uuid().toString());
    auto result = extractInto (collection, unfinished);

    if (result.wasOk() && ! renameFile (unfinished, newFolder) && ! newFolder.isDirectory())
        result = juce::Result::fail ("The folder " + newFolder.getFullPathName() + " can't be created.");

    unfinished.deleteRecursively();
    return result;
}

} // namespace orva
