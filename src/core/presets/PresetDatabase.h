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

    /** What the database calls a preset. Older versions have shorter names, see PresetBrowserFileHelpers::getOlderKey, which several presets
        may share: such a star counts for all of them, until something happens to the preset itself. */
    struct Key
    {
        juce::Identifier path;                  ///< see UserPresetHandler::getPresetPath
        juce::Identifier older {};
    };

    bool isFavorite (const Key&) const;
    void setFavorite (const Key&, bool);

    /** The preset has got another name, maybe in the place of another one. */
    void movePreset (const Key& from, const Key& to);

    /** A new one of that name will have no star. */
    void removePreset (const Key&);

    /** False when changes can't be written. They are kept for the next time. */
    bool save();

    /** Adds all entries to the database of another folder. */
    bool copyTo (const juce::File& presetFolder) const;

private:
    juce::DynamicObject* findEntry (const Key&) const;
    void setEntry (const juce::Identifier&, juce::DynamicObject*);
    static bool write (const juce::File& presetFolder, const juce::DynamicObject&, const std::set<juce::String>& names);

    const juce::File folder;
    const juce::DynamicObject::Ptr entries;
    std::set<juce::String> changed;
};

} // namespace orva
