#include "core/presets/PresetDatabase.h"

#include "base/checked/CheckedInput.h"
#include "base/system/FileReplacement.h"

namespace orva
{

static const juce::Identifier favorite ("Favorite");

static juce::File getDatabaseFile (const juce::File& presetFolder)
{
    return presetFolder.getChildFile ("db.json");
}

/** Null for a damaged one. */
static juce::DynamicObject::Ptr parseDatabase (const juce::String& text)
{
    juce::var content;
    checked::parseJson (text, content);
    return text.isEmpty() ? new juce::DynamicObject() : content.getDynamicObject();
}

static juce::DynamicObject::Ptr orEmpty (juce::DynamicObject::Ptr database)
{
    return database != nullptr ? database : new juce::DynamicObject();
}

PresetDatabase::PresetDatabase (const juce::File& presetFolder)
    : folder (presetFolder), entries (orEmpty (parseDatabase (checked::readText (getDatabaseFile (presetFolder)))))
{
}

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
    if (from.isNull() || to.isNull() || from == to || ! entries->hasProperty (from))
        return;

    entries->setProperty (to, entries->getProperty (from));
    entries->removeProperty (from);
    changed.insert (from.toString());
    changed.insert (to.toString());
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
    const auto file = getDatabaseFile (presetFolder);

    return presetFolder.isDirectory() && changeSharedFile (file, [&] (const juce::String& text)
    {
        const auto known = parseDatabase (text), present = orEmpty (known);

        if (known == nullptr)
            file.moveFileTo (file.getNonexistentSibling());     // somebody may still mend it

        for (const auto& name : names)
        {
            if (source.hasProperty (name))
                present->setProperty (name, source.getProperty (name));
            else
                present->removeProperty (name);
        }

        return juce::JSON::toString (present.get());
    });
}

} // namespace orva
