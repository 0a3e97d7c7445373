#include "base/threads/LockfreeQueue.h"
#include "tests/support/RealtimeGuard.h"

#include <doctest/doctest.h>
#include <thread>

using orva::LockfreeQueue;

TEST_CASE ("a lock-free queue holds exactly its capacity, in order, for ever")
{
    LockfreeQueue<int> queue (5);
    int popped = -1;
    CHECK_FALSE (queue.pop (popped));

    for (int round = 0; round < 7; ++round)
    {
        const orva::test::RealtimeGuard guard ("filling and emptying a queue");

        for (int i = 0; i < 5; ++i)
            if (! queue.push (i))
                throw "too small";

        if (queue.push (5))
            throw "too large";

        for (int i = 0; i < 5; ++i)
            if (! queue.pop (popped) || popped != i)
                throw "out of order";
    }

    CHECK (queue.getNumWaiting() == 0);
}

TEST_CASE ("a lock-free queue loses and repeats nothing between many threads")
{
    constexpr int numProducers = 3, numConsumers = 2, numEach = 20000;
    LockfreeQueue<int> queue (64);

    std::vector<std::atomic<int>> timesSeen (numProducers * numEach);
    std::atomic<int> numSeen { 0 };
    std::vector<std::thread> threads;

    for (int p = 0; p < numProducers; ++p)
        threads.emplace_back ([&, p]
        {
            for (int i = 0; i < numEach; ++i)
                while (! queue.push (p * numEach + i))
                    std::this_thread::yield();
        });

    for (int c = 0; c < numConsumers; ++c)
        threads.emplace_back ([&]
        {
            for (int value = 0; numSeen < numProducers * numEach;)
            {
                if (queue.pop (value))
                {
                    ++timesSeen[(size_t) value];
                    ++numSeen;
                }
                else
                {
                    std::this_thread::yield();
                }
            }
        });

    for (auto& t : threads)
        t.join();

    CHECK (std::all_of (timesSeen.begin(), timesSeen.end(), [] (auto& n) { return n == 1; }));
}
