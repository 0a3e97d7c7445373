#include "base/compression/ZStdUnitTests.h"
#include "base/compression/ZCompressor.h"

namespace zstd
{

void ZStdUnitTests::runTest()
{
    for (int i = 0; i < 16; ++i)
    {
        juce::String identifier;

        for (int numLetters = 4 + random.nextInt (14); --numLetters >= 0;)
            identifier << juce::String::charToString ((juce::juce_wchar) ('a' + random.nextInt (25)));

        identifiers.add (identifier);
        values.add (random.nextDouble());
    }

    for (auto way : { Way::Buffered, Way::Direct, Way::Converted })
    {
        testRoundTrip (way, createRandomTree(), juce::ValueTree());
        testRoundTrip (way, createRandomText(), juce::String());
        testRoundTrip (way, createRandomTextFile(), createTemporaryFile());

        if (way == Way::Direct)
            logGzipComparison();
    }

    testFileConversions();
}

/** Takes the data through a memory block or a file, compressed or not, into the target and compares. */
template <typename Data>
void ZStdUnitTests::testRoundTrip (Way way, const Data& data, Data&& target)
{
    PlainCompressor compressor;
    auto file = createTemporaryFile();
    juce::MemoryBlock block;

    switch (way)
    {
        case Way::Buffered:
            beginTest ("Testing buffered compression");
            expect (compressor.compress (data, block).wasOk(), "Compression failed");
            expect (compressor.expand (block, target).wasOk(), "Decompression failed");
            break;

        case Way::Direct:
            beginTest ("Testing direct compression");
            expect (compressor.compress (data, file).wasOk(), "Compression failed");
            expect (compressor.expand (file, target).wasOk(), "Decompression failed");
            break;

        case Way::Converted:
            beginTest ("Testing conversion without compression");
            expect (compressor.convert (data, file).wasOk(), "Conversion failed");
            expect (compressor.convert (file, target).wasOk(), "Deconversion failed");
            break;
    }

    expect (areEqual (data, target), "Not equal");
    temporaryFiles.clear();
}

/** Conversions between different types, and those within one, which copy. */
void ZStdUnitTests::testFileConversions()
{
    const auto testThrough = [this] (const auto& data, auto&& between, auto&& target)
    {
        beginTest ("Testing conversion without compression");
        expect (ZCompressorBase::convert (data, between).wasOk(), "Conversion failed");
        expect (ZCompressorBase::convert (between, target).wasOk(), "Deconversion failed");
        expect (areEqual (data, target), "Not equal");
        temporaryFiles.clear();
    };

    testThrough (createRandomTextFile(), juce::String(), createTemporaryFile());
    testThrough (createRandomTextFile(), juce::ValueTree(), createTemporaryFile());
    testThrough (createRandomText(), juce::String(), juce::String());
    testThrough (createRandomTree(), juce::ValueTree(), juce::ValueTree());
}

void ZStdUnitTests::logGzipComparison()
{
    const auto tree = createRandomTree();
    juce::MemoryOutputStream plain, compressed;
    tree.writeToStream (plain);

    {
        juce::GZIPCompressorOutputStream gzip (compressed);
        tree.writeToStream (gzip);
    }

    logMessage ("Uncompressed size: " + juce::String (plain.getDataSize()) + " bytes");
    logMessage ("Gzip size: " + juce::String (compressed.getDataSize()) + " bytes");
}

juce::String ZStdUnitTests::getRandomId()
{
    return identifiers[random.nextInt (identifiers.size())];
}

juce::ValueTree ZStdUnitTests::createRandomTree (int depth)
{
    juce::ValueTree tree (getRandomId());

    for (int i = random.nextInt (16); --i >= 0;)
    {
        if (random.nextBool())
            tree.setProperty (getRandomId(), getRandomId(), nullptr);
        else
            tree.setProperty ("value", values[random.nextInt (values.size())], nullptr);
    }

    if (depth > 0)
        for (int i = random.nextInt (depth); --i >= 0;)
            tree.appendChild (createRandomTree (depth - 1), nullptr);

    return tree;
}

juce::String ZStdUnitTests::createRandomText()
{
    juce::String text;
    text.preallocateBytes (2048);

    for (int i = 0; i < 2048; ++i)
        text << juce::String::charToString ((juce::juce_wchar) ('a' + random.nextInt (25)));

    return text;
}

juce::File ZStdUnitTests::createRandomTextFile()
{
    const auto file = createTemporaryFile();
    expect (file.replaceWithText (createRandomText()));
    return file;
}

juce::File ZStdUnitTests::createTemporaryFile()
{
    return temporaryFiles.add (new juce::TemporaryFile())->getFile();
}

bool ZStdUnitTests::areEqual (const juce::ValueTree& a, const juce::ValueTree& b)
{
    return a.isEquivalentTo (b);
}

} // namespace zstd
