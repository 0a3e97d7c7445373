#include "tests/sampler/TestDisk.h"

#include <cerrno>
#include <sys/syscall.h>
#include <unistd.h>

namespace orva::test
{

static std::atomic<TestDisk*> present { nullptr };
static std::atomic<int> numUsers { 0 };

TestDisk::TestDisk (const juce::File& folder) : path ((folder.getFullPathName() + "/").toStdString())
{
    present = this;
}

TestDisk::~TestDisk()
{
    present = nullptr;

    while (numUsers > 0)        // a read on another thread
        usleep (100);
}

bool TestDisk::beginRead (int fileDescriptor)
{
    char file[4096];
    const auto link = "/proc/self/fd/" + std::to_string (fileDescriptor);
    const auto length = readlink (link.c_str(), file, sizeof (file));

    if (length < (ssize_t) path.size() || path.compare (0, path.size(), file, path.size()) != 0)
        return true;

    ++numReads;

    if (const int milliseconds = millisecondsForRead; milliseconds > 0)
        usleep ((useconds_t) milliseconds * 1000);

    return ! isAway;
}

static bool canRead (int fileDescriptor)
{
    ++numUsers;
    auto* disk = present.load();
    const auto result = disk == nullptr || disk->beginRead (fileDescriptor);
    --numUsers;

    if (! result)
        errno = EIO;

    return result;
}

} // namespace orva::test

// The linker takes these functions before those of the C library. Large-file support gives the second one another name.
extern "C"
{
    ssize_t hookedRead (int file, void* target, size_t numBytes) __asm__ ("read");
    ssize_t hookedPread (int file, void* target, size_t numBytes, off_t position) __asm__ ("pread64");
    ssize_t hookedPreadFromMemory (int, const void*, int, off_t, int) __asm__ ("preadv64v2");

    ssize_t hookedRead (int file, void* target, size_t numBytes)
    {
        return orva::test::canRead (file) ? syscall (SYS_read, file, target, numBytes) : -1;
    }

    ssize_t hookedPread (int file, void* target, size_t numBytes, off_t position)
    {
        return orva::test::canRead (file) ? syscall (SYS_pread64, file, target, numBytes, position) : -1;
    }

    /** Such a disk leaves nothing in memory. */
    ssize_t hookedPreadFromMemory (int file, const void* parts, int numParts, off_t position, int flags)
    {
        return orva::test::present == nullptr ? syscall (SYS_preadv2, file, parts, numParts, position, 0, flags) : -1;
    }
}
