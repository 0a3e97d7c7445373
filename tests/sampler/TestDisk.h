#pragma once

#include <juce_core/juce_core.h>

namespace orva::test
{

/** A disk that is slow, away and back again: whatever reads from files in the folder meets it. One at a time. */
class TestDisk
{
public:
    explicit TestDisk (const juce::File& folder);
    ~TestDisk();

    std::atomic<bool> isAway { false };             ///< reads fail, also from files that are open
    std::atomic<int> millisecondsForRead { 0 };
    std::atomic<int> numReads { 0 };

    /** Called by each read: false when it has to fail. */
    bool beginRead (int fileDescriptor);

private:
    const std::string path;
};

} // namespace orva::test
