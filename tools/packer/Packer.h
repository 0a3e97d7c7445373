#pragma once

#include <juce_data_structures/juce_data_structures.h>

namespace orva::packer
{

/** The files to pack, and the place of the results. */
struct Settings
{
    juce::Array<juce::File> maps;       // sample maps as XML; "FileName" is "{PROJECT_FOLDER}name.wav"
    juce::File draftFolder;             // maps in folders below this one have their finished ones in such folders, too
    juce::File wavFolder;               // where those WAV files are
    juce::File sampleFolder;            // gets the channel files (.ch1, .ch2 ...)
    juce::File mapFolder;               // gets the finished maps under their old names; not the folder of the given ones
    juce::File archive;                 // the archive's first part (.or1), or nothing
    juce::int64 maxPartSize = std::numeric_limits<juce::int64>::max();
    bool fullDynamics = false;          // keep more than 16 bits of quiet passages; the channel files get larger
};

/** Makes the channel files of each map, the maps that point into them, and the archive that installs the same files.
    Throws std::runtime_error with a text for the user; finished files stay as they were until their new version is complete.
    `log` hears of each file that is done. */
void pack (const Settings& settings, const std::function<void (const juce::String&)>& log);

} // namespace orva::packer
