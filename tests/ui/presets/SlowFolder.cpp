#include "tests/ui/presets/SlowFolder.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <unistd.h>

namespace orva::test
{

static std::atomic<SlowFolder*> present { nullptr };

SlowFolder::SlowFolder (const juce::File& folder) : path (folder.getFullPathName().toStdString())
{
    present = this;
}

SlowFolder::~SlowFolder()
{
    present = nullptr;
}

void SlowFolder::visit (const char* file)
{
    if (path.compare (0, path.size(), file, strnlen (file, path.size())) != 0)
        return;

    usleep (static_cast<useconds_t> (milliseconds.load()) * 1000);

    if (juce::Thread::getCurrentThreadId() == thread)
        ++numAccesses;
}

/** Calls the function of the C library that the test's own one hides. */
template <typename Result, typename... Arguments>
static Result access (const char* function, const char* path, Arguments... arguments)
{
    if (auto* folder = present.load())
        folder->visit (path);

    return reinterpret_cast<Result (*) (const char*, Arguments...)> (dlsym (RTLD_NEXT, function)) (path, arguments...);
}

} // namespace orva::test

// They stand before those of the C library.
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

    int hookedStat (const char* path, void* status)             { return access<int> ("stat64", path, status); }
    int hookedLstat (const char* path, void* status)            { return access<int> ("lstat64", path, status); }
    int hookedAccess (const char* path, int mode)               { return access<int> ("access", path, mode); }
    int hookedOpen (const char* path, int flags, mode_t mode)   { return access<int> ("open64", path, flags, mode); }
    void* hookedOpendir (const char* path)                      { return access<void*> ("opendir", path); }
    int hookedRename (const char* path, const char* newPath)    { return access<int> ("rename", path, newPath); }
    int hookedUnlink (const char* path)                         { return access<int> ("unlink", path); }
    int hookedRemove (const char* path)                         { return access<int> ("remove", path); }
    int hookedMkdir (const char* path, mode_t mode)             { return access<int> ("mkdir", path, mode); }
}
