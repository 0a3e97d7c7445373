#include "base/pools/ChunkFilter.h"

#include <algorithm>
#include <string>
#include <vector>

namespace orva
{

namespace
{
constexpr juce::int64 sizeOfHead = 8;       // a name of four letters and the length

/** Looks for the names that have to be hidden. It must find the same chunks as JUCE. */
class ChunkSearch
{
public:
    explicit ChunkSearch (juce::InputStream& i) : input (i), end (input.getTotalLength())
    {
        const auto format = readName();
        isBigEndian = format == "FORM";
        input.readInt();
        readName();

        if (format == "RF64")
            hasLongData = true;

        if (format == "RIFF" || isBigEndian || hasLongData)
            search (input.getPosition(), end, false);
    }

    std::vector<juce::int64> found;

private:
    std::string readName()
    {
        std::string name (4, 0);
        input.read (name.data(), 4);
        return name;
    }

    juce::int64 readLength()    { return (juce::uint32) (isBigEndian ? input.readIntBigEndian() : input.readInt()); }

    /** JUCE looks into lists, but not into those that lie in them. */
    void search (juce::int64 position, juce::int64 endOfList, bool isInList)
    {
        while (position + sizeOfHead <= endOfList && input.setPosition (position))
        {
            const auto name = readName();
            auto length = readLength();

            if (name == "ds64")
            {
                input.readInt64();
                longLength = input.readInt64();
                input.setPosition (position + sizeOfHead);
            }

            if (name == "data" && hasLongData && longLength > 0)
                length = longLength;

            const auto chunkEnd = position + sizeOfHead + length;

            if (isHarmful (name, length, chunkEnd > endOfList))
                found.push_back (position);
            else if (name == "LIST" && ! isInList)
                search (position + sizeOfHead + 4, chunkEnd, true);

            if (chunkEnd < position)
                return;

            position = chunkEnd + (chunkEnd & 1);
        }
    }

    bool isHarmful (const std::string& name, juce::int64 length, bool isCutOff)
    {
        const auto hasEntries = [&] (int bytesForEach) { return (juce::uint16) input.readShortBigEndian() * bytesForEach <= length; };

        if (name == "data" || name == "SSND")       return false;
        if (name == "axml" || name == "iXML")       return true;
        if (name == "labl" || name == "note")       return isCutOff || length < 4;
        if (name == "ltxt")                         return isCutOff || length < 20;
        if (name == "MARK")                         return isCutOff || ! hasEntries (7);
        if (name == "COMT")                         return isCutOff || ! hasEntries (8);

        return isCutOff;
    }

    juce::InputStream& input;
    const juce::int64 end;
    juce::int64 longLength = 0;
    bool isBigEndian = false, hasLongData = false;
};

class FilteredStream : public juce::InputStream
{
public:
    FilteredStream (std::unique_ptr<juce::InputStream> s, std::vector<juce::int64> h) : source (std::move (s)), hidden (std::move (h)) {}

    juce::int64 getTotalLength() override               { return source->getTotalLength(); }
    bool isExhausted() override                         { return source->isExhausted(); }
    juce::int64 getPosition() override                  { return source->getPosition(); }
    bool setPosition (juce::int64 position) override    { return source->setPosition (position); }

    int read (void* target, int numBytes) override
    {
        const auto start = getPosition();
        const auto numRead = source->read (target, numBytes);

        for (auto name = std::lower_bound (hidden.begin(), hidden.end(), start - 3); name != hidden.end() && *name < start + numRead; ++name)
            for (juce::int64 i = 0; i < 4; ++i)
                if (const auto offset = *name + i - start; offset >= 0 && offset < numRead)
                    static_cast<char*> (target)[offset] = "JUNK"[i];

        return numRead;
    }

private:
    const std::unique_ptr<juce::InputStream> source;
    const std::vector<juce::int64> hidden;      // where their names begin, in order
};
} // namespace

std::unique_ptr<juce::InputStream> hideHarmfulChunks (std::unique_ptr<juce::InputStream> input)
{
    const auto start = input->getPosition();
    auto names = ChunkSearch (*input).found;
    input->setPosition (start);
    return names.empty() ? std::move (input) : std::make_unique<FilteredStream> (std::move (input), std::move (names));
}

} // namespace orva
