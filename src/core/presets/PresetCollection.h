#pragma once

#include <functional>
#include <juce_data_structures/juce_data_structures.h>

/** Many user presets in one tree, which travels as a text or as an ".opa" file. Each preset has its path below the folder of all presets. */
namespace orva::PresetCollection
{

/** Told after each preset, of thousands on a slow disk. False ends the work there. */
using MayGoOn = std::function<bool (int numDone, int numAll)>;

/** The presets below a folder. Invalid when one can't be read: then `unreadable` names it. */
juce::ValueTree build (const juce::File& allPresets, const juce::File& folder, juce::File& unreadable, const MayGoOn& = {});

juce::String toText (const juce::ValueTree&);

/** Longer texts don't arrive in other programs. */
static constexpr int longestText = 400000;

/** Has the text the marks at both ends? */
bool isCollectionText (const juce::String&);

/** Invalid for damaged data, as is readArchive. */
juce::ValueTree fromText (const juce::String&);

/** Replaces the file at once or not at all. */
bool writeArchive (const juce::ValueTree&, const juce::File&);
juce::ValueTree readArchive (const juce::File&);

struct ImportResult
{
    int numImported = 0;
    int numKept = 0;        ///< files that existed and were not to be replaced
    int numFailed = 0;      ///< not written, or refused: their paths lead out of the folder
};

/** Into their own places, or all into one category if it is a folder: presets of one name get numbers behind it there. */
ImportResult importPresets (const juce::ValueTree&, const juce::File& allPresets, const juce::File& category, bool replaceExisting, const MayGoOn& = {});

} // namespace orva::PresetCollection
