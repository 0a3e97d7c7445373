#include "core/presets/PresetDatabase.h"

#include "base/checked/CheckedInput.h"
#include "base/system/DiskQuestion.h"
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

PresetDatabase::PresetDatabase (const juce::File& presetFolder) : folder (presetFolder)
{
    update();
}

void PresetDatabase::update()
{
    const auto text = askDisk ([file = getDatabaseFile (folder)] { return checked::readText (file); });

    if (const auto present = text.has_value() ? parseDatabase (*text) : nullptr)
    {
        for (const auto& step : unsaved)
            step (*present);

        entries = present;
    }
}

//==============================================================================
static juce::DynamicObject* findEntry (const juce::DynamicObject& entries, const PresetDatabase::Key& key)
{
    auto* entry = entries.getProperty (key.path).getDynamicObject();
    return entry != nullptr || key.older.isNull() ? entry : entries.getProperty (key.older).getDynamicObject();
}

static bool hasStar (const juce::DynamicObject& entries, const PresetDatabase::Key& key)
{
    const auto* entry = findEntry (entries, key);
    return entry != nullptr && entry->getProperty (favorite);
}

/** Null removes it. A preset elsewhere has none. */
static void setEntry (juce::DynamicObject& entries, const PresetDatabase::Key& key, juce::DynamicObject* entry)
{
    if (key.path.isNull())
        return;

    if (entry != nullptr)
        entries.setProperty (key.path, entry);
    else
        entries.removeProperty (key.path);
}

static void setStar (juce::DynamicObject& entries, const PresetDatabase::Key& key, bool hasStar)
{
    auto* present = findEntry (entries, key);
    const juce::DynamicObject::Ptr entry (present != nullptr ? present->clone() : new juce::DynamicObject());
    entry->setProperty (favorite, hasStar);
    setEntry (entries, key, entry.get());
}

static void removeEntry (juce::DynamicObject& entries, const PresetDatabase::Key& key)
{
    setEntry (entries, key, nullptr);

    if (hasStar (entries, key))       // by the older name, which may belong to another one as well
        setStar (entries, key, false);
}

bool PresetDatabase::isFavorite (const Key& key) const
{
    return hasStar (*entries, key);
}

void PresetDatabase::setFavorite (const Key& key, bool shouldBeFavorite)
{
    change ([=] (auto& stars) { setStar (stars, key, shouldBeFavorite); });
}

void PresetDatabase::movePreset (const Key& from, const Key& to)
{
    change ([=] (auto& stars)
    {
        auto* present = findEntry (stars, from);
        const juce::DynamicObject::Ptr entry (present != nullptr ? present->clone() : nullptr);
        removeEntry (stars, from);
        removeEntry (stars, to);

        if (entry != nullptr)
            setEntry (stars, to, entry.get());
    });
}

void PresetDatabase::removePreset (const Key& key)
{
    change ([=] (auto& stars) { removeEntry (stars, key); });
}

void PresetDatabase::change (Change step)
{
    step (*entries);
    unsaved.push_back (std::move (step));
}

//==============================================================================
bool PresetDatabase::save()
{
    if (unsaved.empty())
        return true;

    const auto newest = write (folder, unsaved);

    if (newest == nullptr)
        return false;

    entries = newest;
    unsaved.clear();
    return true;
}

bool PresetDatabase::copyTo (const juce::File& presetFolder) const
{
    const auto copy = [this] (juce::DynamicObject& others)
    {
        for (const auto& entry : entries->getProperties())
            others.setProperty (entry.name, entry.value);
    };

    return entries->getProperties().isEmpty() || write (presetFolder, { copy }) != nullptr;
}

/** Returns what the file has then; null when it can't be written. */
juce::DynamicObject::Ptr PresetDatabase::write (const juce::File& presetFolder, const std::vector<Change>& changes)
{
    const auto file = getDatabaseFile (presetFolder);
    juce::DynamicObject::Ptr present;

    const auto isWritten = changeSharedFile (file, [&] (const juce::String& text)
    {
        present = parseDatabase (text);

        if (present == nullptr)
        {
            file.moveFileTo (file.getNonexistentSibling());     // somebody may still mend it
            present = new juce::DynamicObject();
        }

        const auto before = juce::JSON::toString (present.get());

        for (const auto& step : changes)
            step (*present);

        const auto after = juce::JSON::toString (present.get());
        return after == before ? text : after;      // most presets have no star
    });

    return isWritten ? present : nullptr;
}

} // namespace orva
