#include "base/system/FileReplacement.h"

namespace orva
{

template <typename Write>
static bool replaceFile (const juce::File& file, Write&& write)
{
    const juce::TemporaryFile unfinished (file, juce::TemporaryFile::useHiddenFile);

    {
        juce::FileOutputStream output (unfinished.getFile());

        if (! output.openedOk() || ! write (output))
            return false;

        output.flush();     // onto the disk, before the old file goes

        // The stream takes it for a success when the disk had room for a part of its buffer only.
        if (output.getStatus().failed() || output.getPosition() != unfinished.getFile().getSize())
            return false;
    }

    return unfinished.overwriteTargetFileWithTemporary();
}

bool replaceFileWithText (const juce::File& file, const juce::String& text)
{
    return replaceFile (file, [&] (juce::OutputStream& output) { return output.writeText (text, false, false, "\r\n"); });
}

bool replaceFileWithData (const juce::File& file, const void* data, size_t numBytes)
{
    return replaceFile (file, [&] (juce::OutputStream& output) { return output.write (data, numBytes); });
}

} // namespace orva
