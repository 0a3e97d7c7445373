#include "base/system/Trash.h"

#include "base/system/FileReplacement.h"

#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

namespace orva
{

static constexpr mode_t onlyForUser = 0700;

static bool writeNewFile (const juce::File& file, const juce::String& text)
{
    auto* output = std::fopen (file.getFullPathName().toRawUTF8(), "wx");

    if (output == nullptr)
        return false;

    const auto isWritten = std::fputs (text.toRawUTF8(), output) >= 0;
    return std::fclose (output) == 0 && isWritten;
}

using Put = bool (*) (const juce::File& file, const juce::File& placeInTrash);

/** All desktops agree on this: the folder "files" has what was thrown away, and "info" a note for each. */
static bool throwInto (const juce::File& trash, const juce::File& file, const juce::String& originalPath, Put put)
{
    const auto files = trash.getChildFile ("files"), notes = trash.getChildFile ("info");

    if (! files.isDirectory() || ! notes.isDirectory())
    {
        const auto make = [] (const juce::File& folder) { return mkdir (folder.getFullPathName().toRawUTF8(), onlyForUser) == 0; };

        if (! make (trash) && trash.getParentDirectory().createDirectory())
            make (trash);

        make (files);
        make (notes);
    }

    const auto text = "[Trash Info]\nPath=" + juce::URL::addEscapeChars (originalPath, false).replace ("%2F", "/")
                    + "\nDeletionDate=" + juce::Time::getCurrentTime().formatted ("%Y-%m-%dT%H:%M:%S") + "\n";

    // Desktops show the name of the note's path. The second is for a name that is taken, or too long for its note.
    for (const auto& name : { file.getFileName(), juce::Uuid().toString() })
    {
        const auto note = notes.getChildFile ("./" + name + ".trashinfo");

        if (! writeNewFile (note, text))
            continue;

        if (put (file, files.getChildFile ("./" + name)))
            return true;

        note.deleteFile();
    }

    return false;
}

//==============================================================================
static dev_t getDisk (const juce::File& folder)
{
    struct stat status {};
    return stat (folder.getFullPathName().toRawUTF8(), &status) == 0 ? status.st_dev : 0;
}

/** The user's own trash at the top of a disk, which others may use, too. */
static juce::File findTrashOfDisk (const juce::File& top)
{
    const auto user = juce::String (getuid());
    const auto shared = top.getChildFile (".Trash");
    struct stat status {};
    const auto isShared = lstat (shared.getFullPathName().toRawUTF8(), &status) == 0 && S_ISDIR (status.st_mode) && (status.st_mode & S_ISVTX) != 0;
    const auto trash = isShared ? shared.getChildFile (user) : top.getChildFile (".Trash-" + user);
    const auto* path = trash.getFullPathName().toRawUTF8();
    mkdir (path, onlyForUser);

    // Somebody else may have put a folder or link there.
    return lstat (path, &status) == 0 && S_ISDIR (status.st_mode) && status.st_uid == getuid() ? trash : juce::File();
}

static bool throwAway (const juce::File& fileOrPathWithLinks, Put put)
{
    // Links above it may be gone when it is restored.
    std::error_code error;
    const juce::File folder (std::filesystem::canonical (fileOrPathWithLinks.getParentDirectory().getFullPathName().toStdString(), error).string());

    if (error)
        return false;

    const auto file = folder.getChildFile ("./" + fileOrPathWithLinks.getFileName());
    const auto data = juce::SystemStats::getEnvironmentVariable ("XDG_DATA_HOME", {});
    const auto home = juce::File::isAbsolutePath (data) ? juce::File (data) : juce::File::getSpecialLocation (juce::File::userHomeDirectory).getChildFile (".local/share");

    if (throwInto (home.getChildFile ("Trash"), file, file.getFullPathName(), put))
        return true;

    const auto disk = getDisk (folder);

    if (disk == getDisk (home))
        return false;

    auto top = folder;

    while (! top.isRoot() && getDisk (top.getParentDirectory()) == disk)
        top = top.getParentDirectory();

    const auto trash = findTrashOfDisk (top);
    return trash != juce::File() && throwInto (trash, file, file.getRelativePathFrom (top), put);
}

bool moveToTrash (const juce::File& file)       { return throwAway (file, renameFile); }

/** A second name is as good as a copy: the file itself isn't written to any more. */
static bool copy (const juce::File& file, const juce::File& place)
{
    return linkat (AT_FDCWD, file.getFullPathName().toRawUTF8(), AT_FDCWD, place.getFullPathName().toRawUTF8(), AT_SYMLINK_FOLLOW) == 0
        || (! place.exists() && file.copyFileTo (place));
}

bool copyToTrash (const juce::File& file)       { return throwAway (file, copy); }

} // namespace orva
