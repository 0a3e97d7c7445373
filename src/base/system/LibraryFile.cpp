#include "base/system/LibraryFile.h"

#include "base/checked/CheckedInput.h"

#include <elf.h>

namespace orva
{

/** Whether all that the system is going to map lies in the file. */
static bool isWhole (const juce::File& file)
{
    const auto stream = checked::openFile (file);
    const auto length = stream != nullptr ? static_cast<uint64_t> (stream->getTotalLength()) : 0;

    const auto read = [&stream] (uint64_t position, auto& record)
    {
        return stream->setPosition (static_cast<juce::int64> (position)) && stream->read (&record, sizeof (record)) == static_cast<int> (sizeof (record));
    };

    Elf64_Ehdr header;

    if (stream == nullptr || ! read (0, header) || std::memcmp (header.e_ident, ELFMAG, SELFMAG) != 0 || header.e_phentsize != sizeof (Elf64_Phdr))
        return false;

    for (uint64_t i = 0; i < header.e_phnum; ++i)
    {
        Elf64_Phdr segment;

        if (! read (header.e_phoff + i * sizeof (segment), segment))
            return false;

        if (segment.p_type == PT_LOAD && (segment.p_filesz > length || segment.p_offset > length - segment.p_filesz))
            return false;
    }

    return true;
}

bool openLibraryFile (juce::DynamicLibrary& library, const juce::File& file)
{
    return isWhole (file) && library.open (file.getFullPathName());
}

} // namespace orva
