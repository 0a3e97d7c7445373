#include "base/checked/CheckedInput.h"

namespace orva::checked
{

namespace
{
//==============================================================================
/** Walks over the bytes of a written value tree without allocating anything, and fails where a count doesn't fit the
    bytes that are left. */
class ValueTreeCheck
{
public:
    ValueTreeCheck (const void* data, size_t numBytes) : next (static_cast<const uint8_t*> (data)), end (next + numBytes) {}

    bool passTree (int depth = 0)
    {
        return depth < maxDepth
            && passName()
            && passMany (smallestProperty, [this, depth] { return passName() && passValue (depth + 1); }, maxProperties)
            && passMany (smallestTree, [this, depth] { return passTree (depth + 1); });
    }

private:
    // A name takes two bytes at least, a count or an empty value one.
    static constexpr int smallestValue = 1, smallestProperty = 3, smallestTree = 4;

    // Adding a property compares it with all others of its tree, which takes for ever with millions of them.
    static constexpr int maxProperties = 1 << 14;

    // Of trees, properties and values together: the smallest takes a byte here, but about a hundred in memory.
    static constexpr int maxElements = 1 << 24;

    enum Marker { intMarker = 1, trueMarker, falseMarker, doubleMarker, stringMarker, int64Marker, arrayMarker, binaryMarker };

    int64_t getNumLeft() const { return end - next; }

    bool skip (int64_t numBytes)
    {
        if (! juce::isPositiveAndNotGreaterThan (numBytes, getNumLeft()))
            return false;

        next += numBytes;
        return true;
    }

    bool passName()
    {
        const auto* terminator = static_cast<const uint8_t*> (std::memchr (next, 0, (size_t) getNumLeft()));
        return terminator != nullptr && terminator != next && passText (terminator - next) && skip (1);
    }

    /** A character that is cut off would lead JUCE's strings past their end. */
    bool passText (int64_t numBytes)
    {
        return juce::CharPointer_UTF8::isValidString (reinterpret_cast<const char*> (next), (int) numBytes) && skip (numBytes);
    }

    /** JUCE's compressed integer: a byte with the number of bytes that follow, its highest bit for negative numbers. */
    bool readCount (int64_t& count)
    {
        if (getNumLeft() < 1)
            return false;

        const int numBytes = *next++;

        if (numBytes > 4 || getNumLeft() < numBytes)
            return false;

        count = 0;

        for (int i = 0; i < numBytes; ++i)
            count |= (int64_t) *next++ << (8 * i);

        return true;
    }

    template <typename PassOne>
    bool passMany (int smallestSize, PassOne&& passOne, int64_t maximum = std::numeric_limits<int32_t>::max())
    {
        int64_t count = 0;

        if (! readCount (count) || count > maximum || count * smallestSize > getNumLeft())
            return false;

        for (; count > 0; --count)
            if (++numElements > maxElements || ! passOne())
                return false;

        return true;
    }

    bool passValue (int depth)
    {
        int64_t size = 0;

        if (depth >= maxDepth || ! readCount (size) || size > getNumLeft())
            return false;

        if (size == 0)
            return true;

        const auto* valueEnd = next + size;

        switch (*next++)
        {
            case trueMarker:
            case falseMarker:   break;
            case intMarker:     next += 4; break;
            case int64Marker:
            case doubleMarker:  next += 8; break;
            case arrayMarker:   return passMany (smallestValue, [this, depth] { return passValue (depth + 1); }) && next == valueEnd;
            case stringMarker:  return passText (valueEnd - next);
            default:            next = valueEnd; break; // binary data and unknown types are skipped by their size
        }

        return next == valueEnd;
    }

    const uint8_t* next;
    const uint8_t* const end;
    int numElements = 0;
};

//==============================================================================
constexpr char base64Characters[] = ".ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+";

constexpr auto base64Values = []
{
    std::array<int8_t, 256> values {};
    values.fill (-1);

    for (int i = 0; i < 64; ++i)
        values[(size_t) base64Characters[i]] = (int8_t) i;

    return values;
}();

//==============================================================================
/** Skips from an opening character to the end of a quoted text. */
const char* skipQuoted (const char* text, char quote, bool hasEscapes)
{
    while (*text != 0 && *text != quote)
        text += (hasEscapes && *text == '\\' && text[1] != 0) ? 2 : 1;

    return *text != 0 ? text + 1 : text;
}

/** Skips a tag after its "<"; says whether it opens an element that has to be closed. */
const char* skipTag (const char* text, bool& opensElement)
{
    opensElement = false;

    while (*text != 0 && *text != '>')
    {
        const auto c = *text++;
        opensElement = c != '/';

        if (c == '"' || c == '\'')
            text = skipQuoted (text, c, false);
    }

    return text;
}

const char* skipPast (const char* text, const char* ending)
{
    const auto* found = std::strstr (text, ending);
    return found != nullptr ? found + std::strlen (ending) : text + std::strlen (text);
}

bool isXmlHarmless (const char* text)
{
    for (int depth = 0; (text = std::strchr (text, '<')) != nullptr;)
    {
        ++text;

        if (std::strncmp (text, "!--", 3) == 0)
            text = skipPast (text + 3, "-->");
        else if (std::strncmp (text, "![CDATA[", 8) == 0)
            text = skipPast (text, "]]>");
        else if (std::strncmp (text, "!ENTITY", 7) == 0)
            return false; // may contain itself
        else if (*text == '/')
            --depth;
        else if (*text != '?' && *text != '!')
        {
            bool opensElement = false;
            text = skipTag (text, opensElement);

            if (opensElement && ++depth > maxDepth)
                return false;
        }
    }

    return true;
}

bool isJsonHarmless (const char* text)
{
    for (int depth = 0; *text != 0;)
    {
        const auto c = *text++;

        if (c == '"' || c == '\'')
            text = skipQuoted (text, c, true);
        else if (c == '{' || c == '[')
            ++depth;
        else if (c == '}' || c == ']')
            --depth;

        if (depth > maxDepth)
            return false;
    }

    return true;
}
} // namespace

//==============================================================================
bool decodeBase64 (juce::StringRef text, juce::MemoryBlock& result)
{
    const auto* source = reinterpret_cast<const uint8_t*> (text.text.getAddress());
    const auto numCharacters = std::strlen (text.text.getAddress());

    size_t numBytes = 0;
    const auto* start = source;

    for (; *source >= '0' && *source <= '9'; ++source)
        if ((numBytes = numBytes * 10 + (size_t) (*source - '0')) > numCharacters)
            return false;

    if (source == start || *source++ != '.')
        return false;

    juce::MemoryBlock decoded (numBytes);
    size_t numDone = 0;
    uint32_t bits = 0;

    for (int numBits = 0; *source != 0 && numDone < numBytes; ++source)
    {
        const auto value = base64Values[*source];

        if (value < 0)
            continue; // line breaks and spaces

        bits |= (uint32_t) value << numBits;
        numBits += 6;

        if (numBits >= 8)
        {
            decoded[numDone++] = (char) (bits & 255);
            bits >>= 8;
            numBits -= 8;
        }
    }

    if (numDone < numBytes)
        return false;

    result.swapWith (decoded);
    return true;
}

juce::ValueTree readValueTree (const void* data, size_t numBytes)
{
    if (numBytes == 0)
        return {};

    // A plain text is a tree of that type, without anything in it.
    const auto isPlainText = std::memchr (data, 0, numBytes) == nullptr
                          && juce::CharPointer_UTF8::isValidString (static_cast<const char*> (data), (int) numBytes);

    return isPlainText || ValueTreeCheck (data, numBytes).passTree() ? juce::ValueTree::readFromData (data, numBytes) : juce::ValueTree();
}

juce::ValueTree readCompressedValueTree (juce::InputStream& input)
{
    constexpr int64_t maxSize = 1 << 29;

    juce::GZIPDecompressorInputStream expander (input);
    juce::MemoryOutputStream expanded;

    return expanded.writeFromInputStream (expander, maxSize) < maxSize ? readValueTree (expanded.getData(), expanded.getDataSize()) : juce::ValueTree();
}

juce::ValueTree readCompressedValueTree (const void* data, size_t numBytes)
{
    juce::MemoryInputStream input (data, numBytes, false);
    return readCompressedValueTree (input);
}

std::unique_ptr<juce::XmlElement> parseXml (const juce::String& text)
{
    return isXmlHarmless (text.toRawUTF8()) ? juce::parseXML (text) : nullptr;
}

juce::Result parseJson (const juce::String& text, juce::var& result)
{
    if (! isJsonHarmless (text.toRawUTF8()))
        return juce::Result::fail ("Too many levels");

    juce::var parsed;
    const auto status = juce::JSON::parse (text, parsed);

    if (status.wasOk())
        result = parsed;

    return status;
}

} // namespace orva::checked
