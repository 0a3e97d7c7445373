#include "studio/workbench/OpenText.h"
#include "base/system/FileReplacement.h"

namespace orva
{

void OpenText::reset (const juce::String& content)
{
    savedText = content;
    document.setNewLineCharacters ("\n");
    document.replaceAllContent (content);
    document.clearUndoHistory();
}

void OpenText::replace (const juce::String& content)
{
    const auto old = document.getAllContent();
    const auto oldLength = old.length(), newLength = content.length(), shorter = juce::jmin (oldLength, newLength);
    const auto before = old.toUTF32(), after = content.toUTF32();
    int start = 0, numEqualAtEnd = 0;

    while (start < shorter && before[start] == after[start])
        ++start;

    while (numEqualAtEnd < shorter - start && before[oldLength - 1 - numEqualAtEnd] == after[newLength - 1 - numEqualAtEnd])
        ++numEqualAtEnd;

    if (old != content)
        document.replaceSection (start, oldLength - numEqualAtEnd, content.substring (start, newLength - numEqualAtEnd));
}

juce::Result writeText (const juce::File& fileOrLink, const juce::String& text)
{
    const auto file = fileOrLink.getLinkedTarget();
    const auto isWritable = ! file.existsAsFile() || file.hasWriteAccess();
    return isWritable && file.getParentDirectory().createDirectory() && replaceFileWithData (file, text.toRawUTF8(), text.getNumBytesAsUTF8())
               ? juce::Result::ok() : juce::Result::fail (file.getFullPathName() + " can't be written");
}

} // namespace orva
