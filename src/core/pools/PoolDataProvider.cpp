#include "core/pools/PoolDataProvider.h"

namespace orva
{

juce::Result PoolBase::DataProvider::restorePool (std::unique_ptr<juce::InputStream> newBlob)
{
    const auto result = blob.open (std::move (newBlob));

    if (result.wasOk())
        pool.clearData();

    return result;
}

juce::Array<PoolBase::Reference> PoolBase::DataProvider::getListOfAllEmbeddedReferences() const
{
    juce::Array<Reference> references;

    for (const auto& id : blob.getItemIds())
        references.add (Reference::fromEmbeddedItem (id, pool.getKind()));

    return references;
}

juce::Result PoolBase::DataProvider::writePool (juce::OutputStream& output, double* progress) const
{
    PoolBlobWriter writer;

    for (int i = 0; i < pool.getNumLoadedFiles(); ++i)
    {
        if (progress != nullptr)
            *progress = (double) i / pool.getNumLoadedFiles();

        if (juce::Thread::currentThreadShouldExit())
            return juce::Result::fail ("Aborted");

        const auto reference = pool.getReference (i);

        if (reference.getMode() == Reference::Mode::None)
            continue;   // it died meanwhile

        juce::MemoryOutputStream item;
        pool.writeItemToOutput (item, reference);
        writer.addItem (reference.getReferenceText(), pool.getAdditionalData (reference), item.getMemoryBlock());
    }

    return juce::Thread::currentThreadShouldExit() ? juce::Result::fail ("Aborted") : writer.writeTo (output);
}

} // namespace orva
