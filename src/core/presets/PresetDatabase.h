#pragma once

#include <functional>
#include <vector>
#include <juce_core/juce_core.h>

namespace orva
{

/** Which presets are favourites: the file "db.json" in the folder of user presets. Other members of the file stay as they are.

    Several windows may have it open: each makes its changes to what the file holds by then, and knows the stars of all others afterwards. */
class PresetDatabase
{
public:
    explicit PresetDatabase (const juce::File& presetFolder);

    /** Reads what others have changed. */
    void update();

    /** The name of a preset in the database. Older versions have shorter names, see PresetBrowserFileHelpers::getOlderKey, which several presets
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
    using Change = std::function<void (juce::DynamicObject& entries)>;

    void change (Change);
    static juce::DynamicObject::Ptr write (const juce::File& presetFolder, const std::vector<Change>&);

    const juce::File folder;
    juce::DynamicObject::Ptr entries { new juce::DynamicObject() };
    std::vector<Change> unsaved;
};

} // namespace orva
