#pragma once

#include <juce_data_structures/juce_data_structures.h>

namespace orva::packer
{

/** Whether all of it is one. */
bool isNumber (const juce::String& text);

/** Reads the sample maps of an instrument as people write them, and tells what is wrong with them or with the WAV files that they name. The
    packer refuses such maps, and whoever plays them unpacked does the same. */
class SampleMapReader
{
public:
    explicit SampleMapReader (const juce::File& folderOfWavFiles) : wavFolder (folderOfWavFiles) {}

    juce::ValueTree read (const juce::File& map);

    /** Of all maps so far, each with its file and line. */
    juce::StringArray mistakes;

    /** The number of microphones: a single one stands in the sample itself, several in elements of it. */
    static int getNumMics (const juce::ValueTree& map);

    /** The file of a sample or of one of its microphones. */
    juce::File getWavFile (const juce::ValueTree& sampleOrMic) const;

private:
    class Check;

    /** As its maker sees it, such as "maps/Drums/Kit.xml" beside "samples" */
    juce::String getName (const juce::File& map) const      { return map.getRelativePathFrom (wavFolder.getParentDirectory()); }

    const juce::File wavFolder;
    juce::StringArray fileNames;            // of what is made of the maps, which follow from their IDs
};

} // namespace orva::packer
