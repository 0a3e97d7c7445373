#include "base/network/PartialFile.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include "base/checked/CheckedInput.h"
#include "base/system/FileReplacement.h"

namespace orva
{

static struct stat getFileStatus (const juce::File& file)
{
    struct stat status {};
    stat (file.getFullPathName().toRawUTF8(), &status);
    return status;
}

struct stat PartialFile::getStatus() const
{
    struct stat status {};
    fstat (handle, &status);
    return status;
}

bool PartialFile::isInPlace() const
{
    return getFileStatus (file).st_ino == getStatus().st_ino;
}

PartialFile::PartialFile (const juce::File& t)
    : target (t), file (t.getSiblingFile (t.getFileName() + ".part")), versionFile (t.getSiblingFile (t.getFileName() + ".part.version"))
{
    while (open() && ! isInPlace())
        close (handle);     // whoever had it has just put it into its place

    if (isOpen() && getSize() > 0)
        version = checked::readText (versionFile);
}

PartialFile::~PartialFile()
{
    if (! isOpen())
        return;

    // While it is still ours
    if ((version.isEmpty() || getSize() == 0) && isInPlace())
    {
        versionFile.deleteFile();
        file.deleteFile();
    }

    close (handle);
}

bool PartialFile::open()
{
    handle = ::open (file.getFullPathName().toRawUTF8(), O_RDWR | O_CREAT | O_APPEND | O_CLOEXEC | O_NOFOLLOW, 0644);

    // Some file systems know no locks.
    inUse = isOpen() && flock (handle, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;

    if (inUse)
        close (std::exchange (handle, -1));

    return isOpen();
}

bool PartialFile::begin (const juce::String& newVersion)
{
    if (ftruncate (handle, 0) != 0)
        return false;

    version = newVersion;

    // If the host ends now, nobody may take the new part for one of the version before.
    return version.isEmpty() ? versionFile.deleteFile() : replaceFileWithText (versionFile, version);
}

bool PartialFile::append (const void* data, size_t size)
{
    for (auto* bytes = static_cast<const char*> (data); size > 0;)
    {
        const auto numWritten = write (handle, bytes, size);

        if (numWritten < 0 && errno == EINTR)
            continue;

        if (numWritten <= 0)
            return false;

        bytes += numWritten;
        size -= static_cast<size_t> (numWritten);
    }

    return true;
}

//==============================================================================
// The version of a whole file is an attribute of it: nobody sees it, and it goes with the file.

static constexpr auto attributeName = "user.orva.version";

/** Ends to be true when somebody writes to the file. */
static juce::String describeVersion (const struct stat& status, const juce::String& version)
{
    return juce::String (status.st_size) + " " + juce::String (status.st_mtim.tv_sec) + "." + juce::String (status.st_mtim.tv_nsec) + " " + version;
}

bool PartialFile::finish()
{
    if (! isInPlace() || fsync (handle) != 0)
        return false;

    if (version.isNotEmpty())
    {
        const auto text = describeVersion (getStatus(), version);
        fsetxattr (handle, attributeName, text.toRawUTF8(), text.getNumBytesAsUTF8(), 0);      // which not all disks keep
    }

    if (std::rename (file.getFullPathName().toRawUTF8(), target.getFullPathName().toRawUTF8()) != 0)
        return false;

    versionFile.deleteFile();
    close (std::exchange (handle, -1));
    return true;
}

bool PartialFile::isTarget (const juce::String& otherVersion) const
{
    char text[2048];
    const auto length = getxattr (target.getFullPathName().toRawUTF8(), attributeName, text, sizeof (text));
    return length > 0 && otherVersion.isNotEmpty() && checked::toText (text, static_cast<size_t> (length)) == describeVersion (getFileStatus (target), otherVersion);
}

} // namespace orva
