#include "core/presets/PresetBrowserFileHelpers.h"
#include "base/checked/CheckedInput.h"
#include "base/system/FileReplacement.h"
#include "base/system/FileSearch.h"
#include "core/controller/MainController.h"
#include "core/pools/ExpansionHandler.h"

namespace orva
{

/** The text of an attribute, without the cost of parsing the file. */
static juce::String findAttribute (const juce::File& preset, const juce::String& name)
{
    if (! preset.existsAsFile())
        return {};

    return preset.loadFileAsString().fromFirstOccurrenceOf (name + "=\"", false, false).upToFirstOccurrenceOf ("\"", false, false);
}

static std::unique_ptr<juce::XmlElement> parse (const juce::File& preset)
{
    return preset.existsAsFile() ? checked::parseXml (preset.loadFileAsString()) : nullptr;
}

static void writeAttribute (const juce::File& preset, const juce::Identifier& name, const juce::String& value)
{
    if (const auto xml = parse (preset))
    {
        xml->setAttribute (name, value);
        PresetBrowserFileHelpers::writePreset (preset, *xml);
    }
}

juce::StringArray PresetBrowserFileHelpers::getTags (const juce::File& preset)
{
    return juce::StringArray::fromTokens (findAttribute (preset, "Tags"), ";", {});
}

void PresetBrowserFileHelpers::writeTags (const juce::File& preset, const juce::StringArray& tags)
{
    writeAttribute (preset, "Tags", tags.joinIntoString (";"));
}

juce::String PresetBrowserFileHelpers::getNotes (const juce::File& preset)
{
    const auto xml = parse (preset);
    return xml != nullptr ? xml->getStringAttribute ("Notes") : juce::String();
}

void PresetBrowserFileHelpers::writeNotes (const juce::File& preset, const juce::String& notes)
{
    writeAttribute (preset, "Notes", notes);
}

bool PresetBrowserFileHelpers::writePreset (const juce::File& file, const juce::XmlElement& xml)
{
    return replaceFileWithText (file, xml.toString());
}

//==============================================================================
static bool hasAllExpansions (MainController* controller, const juce::File& file)
{
    auto* expansions = controller != nullptr ? &controller->getExpansionHandler() : nullptr;

    if (expansions == nullptr || expansions->getNumExpansions() == 0 || file.isDirectory())
        return true;

    auto missing = juce::StringArray::fromTokens (findAttribute (file, "RequiredExpansions"), ";", {});
    missing.removeEmptyStrings (true);

    for (int i = 0; i < expansions->getNumExpansions(); ++i)
        if (const auto* expansion = expansions->getExpansion (i))
            missing.removeString (expansion->getName());

    return missing.isEmpty();
}

void PresetBrowserFileHelpers::checkRequiredExpansions (MainController* controller, juce::Array<juce::File>& files)
{
    files.removeIf ([controller] (const juce::File& file)
    {
        const auto isVisible = file.isDirectory() || (file.getFileExtension() == extension && ! file.isHidden() && ! file.getFileName().startsWithChar ('.'));
        return ! isVisible || ! hasAllExpansions (controller, file);
    });
}

juce::Array<juce::File> PresetBrowserFileHelpers::findPresets (MainController* controller, const juce::File& folder, bool recursive)
{
    auto files = findFiles (folder, recursive, "*" + juce::String (extension));
    checkRequiredExpansions (controller, files);
    files.sort();
    return files;
}

//==============================================================================
juce::Identifier PresetBrowserFileHelpers::getDatabaseKey (const juce::File& preset)
{
    static constexpr auto allowed = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_-:#@$%";

    if (preset.getFileExtension() != extension)
        return {};

    const auto root = preset.getParentDirectory().getParentDirectory().getParentDirectory();
    const auto key = preset.getRelativePathFrom (root).upToFirstOccurrenceOf (extension, false, false)
                         .replaceCharacters ("/\\'", "___").removeCharacters (" \t!+&");

    return key.isNotEmpty() && key.containsOnly (allowed) ? juce::Identifier (key) : juce::Identifier();
}

bool PresetBrowserFileHelpers::isFavorite (const juce::var& database, const juce::File& preset)
{
    const auto key = getDatabaseKey (preset);

    if (key.isNull() || ! preset.existsAsFile() || database.getDynamicObject() == nullptr)
        return false;

    const auto* entry = database.getDynamicObject()->getProperty (key).getDynamicObject();
    return entry != nullptr && const_cast<juce::DynamicObject*> (entry)->getProperty ("Favorite");
}

} // namespace orva
