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

juce::DynamicObject* PresetDatabase::findEntry (const Key& key) const
{
    auto* entry = entries->getProperty (key.path).getDynamicObject();
    return entry != nullptr || key.older.isNull() ? entry : entries->getProperty (key.older).getDynamicObject();
}

/** Null removes it. */
void PresetDatabase::setEntry (const juce::Identifier& name, juce::DynamicObject* entry)
{
    if (name.isNull())
        return;

    if (entry != nullptr)
        entries->setProperty (name, entry);
    else
        entries->removeProperty (name);

    changed.insert (name.toString());
}

bool PresetDatabase::isFavorite (const Key& key) const
{
    auto* entry = findEntry (key);
    return entry != nullptr && entry->getProperty (favorite);
}

void PresetDatabase::setFavorite (const Key& key, bool shouldBeFavorite)
{
    auto* present = findEntry (key);
    const juce::DynamicObject::Ptr entry (present != nullptr ? present->clone() : new juce::DynamicObject());
    entry->setProperty (favorite, shouldBeFavorite);
    setEntry (key.path, entry.get());
}

void PresetDatabase::movePreset (const Key& from, const Key& to)
{
    auto* present = findEntry (from);
    const juce::DynamicObject::Ptr entry (present != nullptr ? present->clone() : nullptr);
    removePreset (from);
    removePreset (to);

    if (entry != nullptr)
        setEntry (to.path, entry.get());
}

void PresetDatabase::removePreset (const Key& key)
{
    if (findEntry (key) == nullptr)
        return;

    setEntry (key.path, nullptr);

    if (isFavorite (key))       // by the older name, which may belong to another one as well
        setFavorite (key, false);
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
