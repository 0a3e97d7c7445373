#include "core/presets/PresetDatabase.h"

#include "base/checked/CheckedInput.h"
#include "base/system/FileReplacement.h"

namespace orva
{

static const juce::Identifier favorite ("Favorite");

static juce::DynamicObject::Ptr readDatabase (const juce::File& presetFolder)
{
    juce::var content;
    checked::parseJson (presetFolder.getChildFile ("db.json").loadFileAsString(), content);
    auto* object = content.getDynamicObject();
    return object != nullptr ? object : new juce::DynamicObject();
}

PresetDatabase::PresetDatabase (const juce::File& presetFolder) : folder (presetFolder), entries (readDatabase (presetFolder)) {}

bool PresetDatabase::isFavorite (const juce::Identifier& key) const
{
    return ! key.isNull() && entries->getProperty (key).getProperty (favorite, false);
}

void PresetDatabase::setFavorite (const juce::Identifier& key, bool shouldBeFavorite)
{
    if (key.isNull())
        return;

    if (auto* entry = entries->getProperty (key).getDynamicObject())
    {
        entry->setProperty (favorite, shouldBeFavorite);
    }
    else
    {
        auto* newEntry = new juce::DynamicObject();
        newEntry->setProperty (favorite, shouldBeFavorite);
        entries->setProperty (key, newEntry);
    }

    changed.insert (key.toString());
}

void PresetDatabase::moveEntry (const juce::Identifier& from, const juce::Identifier& to)
{
    if (from.isNull() || from == to || ! entries->hasProperty (from))
        return;

    if (! to.isNull())
    {
        entries->setProperty (to, entries->getProperty (from));
        changed.insert (to.toString());
    }

    entries->removeProperty (from);
    changed.insert (from.toString());
}

bool PresetDatabase::save()
{
    if (! changed.empty() && write (folder, *entries, changed))
        changed.clear();

    return changed.empty();
}

bool PresetDatabase::copyTo (const juce::File& presetFolder) const
{
    std::set<juce::String> names;

    for (const auto& entry : entries->getProperties())
        names.insert (entry.name.toString());

    return names.empty() || write (presetFolder, *entries, names);
}

bool PresetDatabase::write (const juce::File& presetFolder, const juce::DynamicObject& source, const std::set<juce::String>& names)
{
    const auto present = readDatabase (presetFolder);

    for (const auto& name : names)
    {
        if (source.hasProperty (name))
            present->setProperty (name, source.getProperty (name));
        else
            present->removeProperty (name);
    }

    return presetFolder.isDirectory() && replaceFileWithText (presetFolder.getChildFile ("db.json"), juce::JSON::toString (present.get()));
}

} // namespace orva
