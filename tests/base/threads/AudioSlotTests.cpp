#include "base/threads/AudioSlot.h"

#include <doctest/doctest.h>
#include <thread>

using namespace orva;

TEST_CASE ("audio slot: an object stays whole while it is read, and comes back once it isn't")
{
    struct Pair
    {
        explicit Pair (int n) : first (n), second (n) {}
        ~Pair()    { first = -1; }
        int first, second;
    };

    AudioSlot<Pair> slot (std::make_unique<Pair> (0));
    std::atomic<bool> done { false };
    int numErrors = 0, last = 0;

    std::thread audio ([&]
    {
        while (! done)
        {
            const AudioSlot<Pair>::Reader outer (slot);
            const auto value = outer->first;

            // A nested reader sees the same object, whatever is installed meanwhile.
            const AudioSlot<Pair>::Reader inner (slot);
            numErrors += value == inner->second && value >= last ? 0 : 1;
            last = value;
        }
    });

    for (int i = 1; i <= 2000; ++i)
        CHECK (slot.exchange (std::make_unique<Pair> (i))->second == i - 1);

    done = true;
    audio.join();
    CHECK (numErrors == 0);
    CHECK (slot.getInstalled()->first == 2000);
}
