#pragma once

#include <juce_data_structures/juce_data_structures.h>

namespace zstd
{

/** The compressor's self-test: random trees, texts and files go through it and have to come back the same. An object
    enters itself into JUCE's list of unit tests.
*/
class ZStdUnitTests : public juce::UnitTest
{
public:
    ZStdUnitTests() : juce::UnitTest ("Zstd Unit Tests") {}

    void runTest() override;

private:
    enum class Way { Buffered, Direct, Converted };

    template <typename Data>
    void testRoundTrip (Way way, const Data& data, Data&& target);

    void testFileConversions();
    void logGzipComparison();

    juce::String getRandomId();
    juce::ValueTree createRandomTree (int depth = 8);
    juce::String createRandomText();
    juce::File createRandomTextFile();
    juce::File createTemporaryFile();

    static bool areEqual (const juce::ValueTree& a, const juce::ValueTree& b);
    static bool areEqual (const juce::String& a, const juce::String& b)     { return a == b; }
    static bool areEqual (const juce::File& a, const juce::File& b)         { return a.loadFileAsString() == b.loadFileAsString(); }

    juce::OwnedArray<juce::TemporaryFile> temporaryFiles;
    juce::StringArray identifiers;
    juce::Array<double> values;
    juce::Random random;
};

} // namespace zstd
