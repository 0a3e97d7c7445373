#include <doctest/doctest.h>

#include <atomic>
#include <dlfcn.h>
#include <memory>
#include <thread>
#include "base/system/DiskQuestion.h"

using namespace orva;

TEST_CASE ("a disk that answers late finds the library that has asked, though its host has unloaded that")
{
    auto* library = dlopen (DISK_LIBRARY, RTLD_NOW | RTLD_LOCAL);
    REQUIRE (library != nullptr);

    std::atomic<bool> hasReturned { false };
    reinterpret_cast<void (*) (std::atomic<bool>*)> (dlsym (library, "leaveWorkOnDisk")) (&hasReturned);
    CHECK (! hasReturned);
    dlclose (library);

    while (! hasReturned)
        std::this_thread::sleep_for (std::chrono::milliseconds (1));

    std::this_thread::sleep_for (std::chrono::milliseconds (50));      // the thread ends in code of the library
}

TEST_CASE ("what an answered question leaves behind may ask the drive itself, as files that are closed do, while another one gets no answer")
{
    const auto ask = [] (const std::function<bool()>& mayWait, const HeldUpWork& heldUp = {}) { return askDisk ([] { return 1; }, mayWait, heldUp).value_or (0); };
    const auto waitForEver = [] { return true; };
    std::atomic<int> numAnswers { 0 };

    {
        DiskThread diskThread;

        for (int i = 0; i < 3; ++i)
        {
            const std::shared_ptr<void> file (nullptr, [] (void*) { workOnDisk ([] { std::this_thread::sleep_for (std::chrono::milliseconds (50)); }, [] { return false; }); });
            CHECK (ask (waitForEver, { {}, [file] {} }) == 1);
        }

        // The answer comes just when nobody waits any more.
        const auto isDone = std::make_shared<std::atomic<bool>> (false);

        const HeldUpWork late { [isDone]
        {
            while (! *isDone)
                std::this_thread::sleep_for (std::chrono::milliseconds (1));

            std::this_thread::sleep_for (std::chrono::milliseconds (50));
        },
        [&] { numAnswers += ask (waitForEver); } };

        const auto answer = askDisk ([isDone]
        {
            std::this_thread::sleep_for (std::chrono::milliseconds (50));
            return isDone->exchange (true) ? 0 : 1;
        }, [] { return false; }, late);

        CHECK (answer == 1);
        CHECK (ask (waitForEver) == 1);
    }

    CHECK (numAnswers == 1);
}
