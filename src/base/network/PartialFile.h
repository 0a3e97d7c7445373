#pragma once

#include <sys/stat.h>
#include <juce_core/juce_core.h>

namespace orva
{

/** The first part of a file from a server, until all of it is there: "NAME.part" beside it, and "NAME.part.version" with what it is a part of.

    One object at a time has it, also among several processes, which would mix their bytes. */
class PartialFile
{
public:
    explicit PartialFile (const juce::File& target);

    /** A part stays for another day if its version is known. */
    ~PartialFile();

    /** Another one has it. */
    bool isInUse() const noexcept                   { return inUse; }

    /** False when it is in use, or its folder can't be written to. */
    bool isOpen() const noexcept                    { return handle >= 0; }

    juce::int64 getSize() const                     { return getStatus().st_size; }

    /** Of which there are bytes already; else empty. */
    const juce::String& getVersion() const noexcept     { return version; }

    /** Forgets what has come. An empty version names none. */
    bool begin (const juce::String& newVersion);
    bool append (const void* data, size_t size);

    /** Puts it into the place of the target, which remembers its version. */
    bool finish();

    /** Does the target still have the bytes of that version? */
    bool isTarget (const juce::String& otherVersion) const;

private:
    bool open();
    struct stat getStatus() const;

    /** False when somebody has moved or deleted it: another one may have its name by now. */
    bool isInPlace() const;

    const juce::File target, file, versionFile;
    juce::String version;
    int handle = -1;
    bool inUse = false;

    JUCE_DECLARE_NON_COPYABLE (PartialFile)
};

} // namespace orva
