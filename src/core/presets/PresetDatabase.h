#pragma once

#include <set>
#include <juce_core/juce_core.h>

namespace orva
{

/** Which presets are favourites: the file "db.json" in the folder of user presets. Other members of the file stay as they are.

    Several windows may have it open, so each only writes what it has changed itself. */
class PresetDatabase
{
public:
    explicit PresetDatabase (const juce::File& presetFolder);

    // The keys are those of PresetBrowserFileHelpers. A preset without one can't be marked.
    bool isFavorite (const juce::Identifier& key) const;
    void setFavorite (const juce::Identifier& key, bool);

    /** The preset has got another name. If that can't have a key, the old name keeps the entry. */
    void moveEntry (const juce::Identifier& from, const juce::Identifier& to);

    /** False when changes can't be written. They are kept for the next time. */
    bool save();

    /** Adds all entries to the database of another folder. */
    bool copyTo (const juce::File& presetFolder) const;

private:
    static bool write (const juce::File& presetFolder, const juce::DynamicObject&, const std::set<juce::String>& names);

    const juce::File folder;
    const juce::DynamicObject::Ptr entries;
    std::set<juce::String> changed;
};

} // namespace orva
