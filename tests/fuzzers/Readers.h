#pragma once

#include <juce_core/juce_core.h>

namespace orva::test
{

/** One reader of data from outside, together with what the framework goes on to do with the result. */
struct FuzzedReader
{
    const char* name;       // also of the folder in tests/fuzzers/corpus that holds its inputs
    void (*read) (const void* data, size_t numBytes);
};

const std::vector<FuzzedReader>& getFuzzedReaders();

} // namespace orva::test
