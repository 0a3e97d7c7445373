#include "base/system/FileReplacement.h"

namespace orva
{

bool replaceFileWithText (const juce::File& file, const juce::String& text)
{
    const juce::TemporaryFile unfinished (file, juce::TemporaryFile::useHiddenFile);

    {
        juce::FileOutputStream output (unfinished.getFile());

        if (! output.openedOk() || ! output.writeText (text, false, false, "\r\n"))
            return false;

        output.flush();     // onto the disk, before the old file goes

        // The stream takes it for a success when the disk had room for a part of its buffer only.
        if (output.getStatus().failed() || output.getPosition() != unfinished.getFile().getSize())
            return false;
    }

    return unfinished.overwriteTargetFileWithTemporary();
}

} // namespace orva
