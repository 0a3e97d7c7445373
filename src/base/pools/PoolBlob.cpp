#include "base/pools/PoolBlob.h"

#include "base/compression/ZCompressor.h"
#include "base/trees/ValueTreeConversion.h"

namespace orva
{

juce::Result PoolBlobReader::open (std::unique_ptr<juce::InputStream> blob)
{
    if (blob == nullptr)
        return juce::Result::fail ("No pool data");

    Blob next;
    next.input = std::move (blob);
    const auto result = next.read();

    if (result.wasOk())
    {
        const juce::ScopedLock sl (lock);
        std::swap (current, next);
    }

    return result;
}

juce::Result PoolBlobReader::Blob::read()
{
    const auto length = input->readInt64();

    if (length == 0)
        return juce::Result::ok();

    if (length < 0 || length > input->getNumBytesRemaining())
        return juce::Result::fail ("The pool data is incomplete");

    juce::MemoryBlock frame;
    input->readIntoMemoryBlock (frame, (ssize_t) length);
    dataStart = input->getPosition();

    if (const auto expanded = zstd::PlainCompressor (zstd::ZCompressorBase::decompressOnly).expand (frame, metadata); expanded.failed())
        return expanded;

    for (const auto& item : metadata)
    {
        items.try_emplace (item["ID"].toString(), item);        // of two with one name the first counts
        hashCodes.insert ((juce::int64) item["HashCode"]);
    }

    return juce::Result::ok();
}

juce::ValueTree PoolBlobReader::Blob::findItem (const juce::String& id) const
{
    const auto item = items.find (id);
    return item != items.end() ? item->second : juce::ValueTree();
}

bool PoolBlobReader::contains (juce::int64 hashCode) const
{
    const juce::ScopedLock sl (lock);
    return current.hashCodes.contains (hashCode);
}

juce::StringArray PoolBlobReader::getItemIds() const
{
    const juce::ScopedLock sl (lock);
    juce::StringArray ids;

    for (const auto& item : current.metadata)
        ids.add (item["ID"].toString());

    return ids;
}

std::unique_ptr<juce::InputStream> PoolBlobReader::createItemStream (const juce::String& id) const
{
    const juce::ScopedLock sl (lock);
    const auto item = current.findItem (id);

    if (! item.isValid())
        return nullptr;

    const juce::int64 start = item["ChunkStart"], end = item["ChunkEnd"];

    if (start < 0 || end <= start || end > current.input->getTotalLength() - current.dataStart)
        return nullptr;

    juce::MemoryBlock bytes;
    current.input->setPosition (current.dataStart + start);
    current.input->readIntoMemoryBlock (bytes, (ssize_t) (end - start));
    return std::make_unique<juce::MemoryInputStream> (std::move (bytes));
}

juce::var PoolBlobReader::getAdditionalData (const juce::String& id) const
{
    const juce::ScopedLock sl (lock);
    const auto item = current.findItem (id);

    if (! item.isValid())
        return {};

    auto* object = new juce::DynamicObject();
    juce::var description (object);
    convertValueTreeToDynamicObject (description, item);
    object->removeProperty ("ID");
    object->removeProperty ("HashCode");
    return description;
}

juce::int64 PoolBlobReader::getTotalSize() const
{
    const juce::ScopedLock sl (lock);
    return current.input != nullptr ? current.input->getTotalLength() : 0;
}

//==============================================================================
void PoolBlobWriter::addItem (const juce::String& id, const juce::var& additionalData, const juce::MemoryBlock& encodedItem)
{
    juce::ValueTree item ("Item");
    convertDynamicObjectToValueTree (item, additionalData);

    item.setProperty ("ID", id, nullptr);
    item.setProperty ("HashCode", id.hashCode64(), nullptr);
    item.setProperty ("ChunkStart", items.getPosition(), nullptr);
    items.write (encodedItem.getData(), encodedItem.getSize());
    item.setProperty ("ChunkEnd", items.getPosition(), nullptr);

    metadata.appendChild (item, nullptr);
}

juce::Result PoolBlobWriter::writeTo (juce::OutputStream& output) const
{
    juce::MemoryBlock frame;

    if (const auto compressed = zstd::PlainCompressor (zstd::ZCompressorBase::compressOnly).compress (metadata, frame); compressed.failed())
        return compressed;

    const auto written = output.writeInt64 ((juce::int64) frame.getSize())
                          && output.write (frame.getData(), frame.getSize())
                          && output.write (items.getData(), items.getDataSize());
    output.flush();
    return written ? juce::Result::ok() : juce::Result::fail ("Can't write the pool data");
}

} // namespace orva
