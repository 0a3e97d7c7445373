#include "tests/fuzzers/Readers.h"

#include "base/checked/CheckedInput.h"
#include "base/pools/PoolBlob.h"
#include "base/pools/PoolItemCodec.h"
#include "base/pools/SafeDecoding.h"
#include "base/trees/ValueTreeConversion.h"
#include "codec/OrvaLosslessAudioFormatReader.h"

namespace orva::test
{

/** Handles a text as JUCE does everywhere: measures it, then copies it. Both must find the same number of bytes. */
static void useText (const juce::String& text)
{
    constexpr int longestForReplace = 5000;       // it takes as long as the square of the text's length
    const auto copy = text.toUpperCase() + text.substring (0, longestForReplace).replace ("a", "bc") + juce::StringArray::fromTokens (text, ";\n", "\"").joinIntoString (";");
    juce::String (juce::CharPointer_UTF8 (copy.toRawUTF8()), (size_t) copy.length()).toUTF32().length();
}

static void useTree (const juce::ValueTree& tree)
{
    useText (tree.toXmlString());
    compressValueTree (tree);
}

static std::unique_ptr<juce::InputStream> makeStream (const void* data, size_t numBytes)
{
    return std::make_unique<juce::MemoryInputStream> (data, numBytes, false);
}

/** Not through the door, as a text that somebody has read by other ways */
static juce::String toRawText (const void* data, size_t numBytes)
{
    const auto* text = static_cast<const char*> (data);
    const auto isValid = juce::CharPointer_UTF8::isValidString (text, (int) numBytes);
    return isValid ? juce::String::fromUTF8 (text, (int) numBytes) : checked::toText (data, numBytes);
}

static void readXml (const void* data, size_t numBytes)
{
    if (const auto xml = checked::parseXml (toRawText (data, numBytes)))
        useTree (juce::ValueTree::fromXml (*xml));
}

static void readJson (const void* data, size_t numBytes)
{
    juce::var value;
    checked::parseJson (toRawText (data, numBytes), value);
    useText (juce::JSON::toString (value));
}

static void readText (const void* data, size_t numBytes)
{
    const auto text = checked::toText (data, numBytes);
    juce::MemoryBlock bytes;
    useText (text);
    checked::decodeBase64 (text, bytes);
    readCompressedValueTree (text);
}

static void readTree (const void* data, size_t numBytes)
{
    useTree (checked::readValueTree (data, numBytes));
    checked::readCompressedValueTree (data, numBytes);
}

static void readPicture (const void* data, size_t numBytes)
{
    SafeDecoding::readImage (*makeStream (data, numBytes));
}

static void readDrawing (const void* data, size_t numBytes)
{
    if (const auto drawing = SafeDecoding::readDrawing (checked::toText (data, numBytes)))
    {
        juce::Image image (juce::Image::ARGB, 64, 64, true, juce::SoftwareImageType());
        juce::Graphics g (image);
        drawing->drawWithin (g, { 0.0f, 0.0f, 64.0f, 64.0f }, juce::RectanglePlacement::centred, 1.0f);
    }
}

static void readAudio (const void* data, size_t numBytes)
{
    juce::AudioFormatManager formats;
    formats.registerBasicFormats();
    juce::AudioBuffer<float> audio;

    if (const auto reader = SafeDecoding::openAudio (formats, makeStream (data, numBytes)))
        SafeDecoding::readAudio (*reader, (juce::int64) numBytes, audio);
}

static void readMidi (const void* data, size_t numBytes)
{
    MidiFileReference file;
    PoolItemCodec::readItem (makeStream (data, numBytes), file);
}

static void readPool (const void* data, size_t numBytes)
{
    PoolBlobReader pool;
    pool.open (makeStream (data, numBytes));

    for (const auto& id : pool.getItemIds())
    {
        pool.getAdditionalData (id);
        juce::ValueTree tree;

        if (auto item = pool.createItemStream (id))
            PoolItemCodec::readItem (std::move (item), tree);
    }
}

static void readSamples (const void* data, size_t numBytes)
{
    olac::OrvaLosslessAudioFormatReader reader (makeStream (data, numBytes).release());
    juce::AudioBuffer<float> audio (2, 5000);
    reader.getDecoder().hasAllBlocks();
    reader.read (&audio, 0, audio.getNumSamples(), 100, true, true);
}

const std::vector<FuzzedReader>& getFuzzedReaders()
{
    static const std::vector<FuzzedReader> readers { { "xml", readXml }, { "json", readJson }, { "text", readText }, { "tree", readTree }, { "picture", readPicture },
                                                     { "drawing", readDrawing }, { "audio", readAudio }, { "midi", readMidi }, { "pool", readPool }, { "samples", readSamples } };
    return readers;
}

} // namespace orva::test
