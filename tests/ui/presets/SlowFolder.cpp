#include "tests/ui/presets/SlowFolder.h"

#include <cerrno>
#include <dlfcn.h>
#include <fcntl.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace orva::test
{

static std::atomic<SlowFolder*> present { nullptr };
static std::atomic<int> numVisitors { 0 }, accessesLeft { 0 };
static std::atomic<bool> stops { false };

SlowFolder::SlowFolder (const juce::File& folder) : path (folder.getFullPathName().toStdString())
{
    present = this;
}

SlowFolder::~SlowFolder()
{
    present = nullptr;
    milliseconds = 0;
    answer();

    while (numVisitors > 0)
        usleep (1000);
}

void SlowFolder::stopAfter (int numAccesses)
{
    accessesLeft = numAccesses;
    stops = true;
}

void SlowFolder::answer()       { stops = false; }

void SlowFolder::visit (const char* function, const char* file)
{
    if (path.compare (0, path.size(), file, strnlen (file, path.size())) != 0)
        return;

    const auto hasStopped = stops && --accessesLeft < 0;

    for (int waited = 0; waited < milliseconds || (hasStopped && stops); ++waited)
        usleep (1000);

    if (juce::Thread::getCurrentThreadId() == thread)
        accesses.add (juce::String (function) + " " + juce::String::fromUTF8 (file).fromLastOccurrenceOf ("/", false, false));
}

static void visitPresent (const char* function, const char* path)
{
    ++numVisitors;

    if (auto* folder = present.load())
        folder->visit (function, path);

    --numVisitors;
}

static void visitOpenFile (int file)
{
    char path[4096] {};
    const auto link = "/proc/self/fd/" + std::to_string (file);

    if (stops && syscall (SYS_readlink, link.c_str(), path, sizeof (path) - 1) > 0)
        visitPresent ("read", path);
}

/** Calls the function of the C library that the test's own one hides. */
template <typename Result, typename... Arguments>
static Result access (const char* function, const char* path, Arguments... arguments)
{
    visitPresent (function, path);
    return reinterpret_cast<Result (*) (const char*, Arguments...)> (dlsym (RTLD_NEXT, function)) (path, arguments...);
}

} // namespace orva::test

// The linker takes these functions before those of the C library, also for other libraries.
#pragma GCC visibility push(default)

extern "C"
{
    using orva::test::access;

    int hookedStat (const char*, void*) __asm__ ("stat64");
    int hookedLstat (const char*, void*) __asm__ ("lstat64");
    int hookedAccess (const char*, int) __asm__ ("access");
    int hookedOpen (const char*, int, mode_t) __asm__ ("open64");
    void* hookedOpendir (const char*) __asm__ ("opendir");
    int hookedRename (const char*, const char*) __asm__ ("rename");
    int hookedUnlink (const char*) __asm__ ("unlink");
    int hookedRemove (const char*) __asm__ ("remove");
    int hookedMkdir (const char*, mode_t) __asm__ ("mkdir");
    int hookedLinkStat (const char*, void*) __asm__ ("lstat");
    int hookedPlainStat (const char*, void*) __asm__ ("stat");
    ssize_t hookedReadlink (const char*, char*, size_t) __asm__ ("readlink");
    int hookedRenameAt (int, const char*, int, const char*, unsigned) __asm__ ("renameat2");
    int hookedFsync (int) __asm__ ("fsync");
    ssize_t hookedRead (int, void*, size_t) __asm__ ("read");
    ssize_t hookedPread (int, void*, size_t, off_t) __asm__ ("pread64");
    ssize_t hookedPreadFromMemory (int, const void*, int, off_t, int) __asm__ ("preadv64v2");
    int hookedClose (int) __asm__ ("close");

    int hookedStat (const char* path, void* status)             { return access<int> ("stat64", path, status); }
    int hookedLstat (const char* path, void* status)            { return access<int> ("lstat64", path, status); }
    int hookedAccess (const char* path, int mode)               { return access<int> ("access", path, mode); }
    int hookedOpen (const char* path, int flags, mode_t mode)   { return access<int> ("open64", path, flags, mode); }
    void* hookedOpendir (const char* path)                      { return access<void*> ("opendir", path); }
    int hookedRename (const char* path, const char* newPath)    { return access<int> ("rename", path, newPath); }
    int hookedUnlink (const char* path)                         { return access<int> ("unlink", path); }
    int hookedRemove (const char* path)                         { return access<int> ("remove", path); }
    int hookedMkdir (const char* path, mode_t mode)             { return access<int> ("mkdir", path, mode); }
    int hookedLinkStat (const char* path, void* status)         { return access<int> ("lstat", path, status); }
    int hookedPlainStat (const char* path, void* status)        { return access<int> ("stat", path, status); }

    ssize_t hookedReadlink (const char* path, char* target, size_t size)
    {
        return access<ssize_t> ("readlink", path, target, size);
    }

    int hookedRenameAt (int folder, const char* path, int newFolder, const char* newPath, unsigned flags)
    {
        orva::test::visitPresent ("renameat2", path);
        return static_cast<int> (syscall (SYS_renameat2, folder, path, newFolder, newPath, flags));
    }

    ssize_t hookedRead (int file, void* target, size_t size)
    {
        orva::test::visitOpenFile (file);
        return syscall (SYS_read, file, target, size);
    }

    ssize_t hookedPread (int file, void* target, size_t size, off_t position)
    {
        orva::test::visitOpenFile (file);
        return syscall (SYS_pread64, file, target, size, position);
    }

    /** Drives in the network are told. */
    int hookedClose (int file)
    {
        orva::test::visitOpenFile (file);
        return static_cast<int> (syscall (SYS_close, file));
    }

    /** Such a disk can't tell what is in memory. */
    ssize_t hookedPreadFromMemory (int file, const void* parts, int numParts, off_t position, int flags)
    {
        if (orva::test::present == nullptr)
            return syscall (SYS_preadv2, file, parts, numParts, position, 0, flags);

        errno = EOPNOTSUPP;
        return -1;
    }

    /** The test's own disk takes a while for thousands of files. */
    int hookedFsync (int file)
    {
        return orva::test::present != nullptr ? 0 : static_cast<int> (syscall (SYS_fsync, file));
    }
}

#pragma GCC visibility pop
