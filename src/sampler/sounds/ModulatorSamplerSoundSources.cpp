#include "sampler/ModulatorSampler.h"
#include "sampler/maps/SampleMap.h"
#include "sampler/sounds/ModulatorSamplerSound.h"

namespace orva
{

/** A streaming sound is never changed once it is shared: a sample that wants its audio prepared in another way takes, or
    loads, another one. */
void ModulatorSamplerSound::loadSource (Source& source)
{
    auto wanted = settings;
    wanted.purged = purged || source.purged;

    if (source.sound != nullptr && source.settings == wanted)
        return;

    const auto reference = getReference (source);
    auto hash = (juce::uint64) wanted.getHash();     // it may overflow

    if (const auto* entry = monolith != nullptr ? monolith->getEntry (source.monolithChannel, monolithIndex) : nullptr)
        hash = (hash * 31 + (juce::uint64) source.monolithChannel) * 1000003 + (juce::uint64) entry->offset;

    const auto shared = parentMap->getSoundPool().getSound (reference, monolith.get(), (juce::int64) hash, [&]
    {
        auto sound = createStreamingSound (source, reference);
        wanted.applyTo (*sound);
        return sound;
    });

    source.settings = wanted;
    source.isDuplicate = shared.isDuplicate;

    if (source.sound != nullptr)
        source.sound->removeUser (&source);

    const juce::SpinLock::ScopedLockType sl (sourceLock);
    source.sound = shared.sound;
}

void ModulatorSamplerSound::releaseSources()
{
    for (const auto& source : sources)
        source.sound->removeUser (&source);
}

juce::String ModulatorSamplerSound::findUnreadableFile() const
{
    for (const auto& source : sources)
        if (! purged && ! source.purged && (source.sound->hasFailedToLoad() || (! allFilesExist && source.sound->isMissing())))
            return source.sound->getFileName();

    return {};
}

StreamingSamplerSound::Ptr ModulatorSamplerSound::createStreamingSound (const Source& source, const PoolHelpers::Reference& reference) const
{
    if (monolith != nullptr)
        return new StreamingSamplerSound (monolith, source.monolithChannel, monolithIndex);

    const auto path = reference.getFile().getFullPathName();
    return new StreamingSamplerSound (path.isNotEmpty() ? path : source.node[SampleIds::FileName].toString(), parentMap->getSoundPool());
}

PoolHelpers::Reference ModulatorSamplerSound::getReference (const Source& source) const
{
    return { getController(), source.node[SampleIds::FileName].toString(), FileHandlerBase::Samples };
}

/** Its file is another one now. */
void ModulatorSamplerSound::renewSource (Source& source)
{
    const auto old = source.sound;      // not deleted with the lock held
    old->removeUser (&source);

    {
        const juce::SpinLock::ScopedLockType sl (sourceLock);
        source.sound = nullptr;
    }

    loadSource (source);
}

/** Missing files may be found in the folder that the user has chosen since. */
void ModulatorSamplerSound::followSampleFolder()
{
    for (auto& source : sources)
        if (monolith == nullptr && source.sound->isMissing() && getReference (source).getFile().getFullPathName() != source.sound->getPathOrName())
            renewSource (source);
}

void ModulatorSamplerSound::createSources()
{
    const auto hasSeveralMics = data.getNumChildren() > 0;
    sources.resize ((size_t) juce::jmax (1, data.getNumChildren()));

    for (int i = 0; i < (int) sources.size(); ++i)
    {
        auto& source = sources[(size_t) i];
        source.node = hasSeveralMics ? data.getChild (i) : data;
        source.monolithChannel = source.node.getProperty (SampleIds::MonolithSplitIndex, i);
        loadSource (source);
    }

    data.setProperty (SampleIds::Duplicate, sources.back().isDuplicate, nullptr);
}

void ModulatorSamplerSound::updateSources()
{
    try
    {
        for (int i = 0; i < (int) sources.size(); ++i)
        {
            auto& source = sources[(size_t) i];
            loadSource (source);
            preload (i, source.preloadSize, false);
        }
    }
    catch (const SampleLoadingError& error)
    {
        parentMap->getSampler().reportPreloadError (error);
    }
}

int ModulatorSamplerSound::getIndexInMap() const
{
    return data.getParent().indexOf (data);
}

//==============================================================================
void ModulatorSamplerSound::preload (int micPosition, int numSamples, bool forceReload)
{
    auto& source = sources[(size_t) micPosition];
    source.preloadSize = numSamples;
    source.sound->setPreloadSize (&source, numSamples, forceReload);
}

void ModulatorSamplerSound::setHeavyweightProperty (const juce::Identifier& id, int value)
{
    if (id == SampleIds::SampleState)
        purgedByItself = value == 1;
    else if (id == SampleIds::Reversed)
        settings.reversed = (reversedByItself = value == 1) != reversedWithSampler;
    else
        settings.setProperty (id, value);

    purged = purgedByItself || purgedWithSampler;
}

void ModulatorSamplerSound::applyHeavyweightProperties (const juce::NamedValueSet& properties)
{
    for (const auto& [id, value] : properties)
        setHeavyweightProperty (id, value);

    updateSources();
}

void ModulatorSamplerSound::applyReversed (bool shouldBeReversed)
{
    reversedWithSampler = shouldBeReversed;
    settings.reversed = reversedByItself != reversedWithSampler;
    updateSources();
}

void ModulatorSamplerSound::fileWasReplaced (const juce::File& file)
{
    auto isPlayed = false;

    for (auto& source : sources)
    {
        if (monolith != nullptr || source.sound->getPathOrName() != file.getFullPathName())
            continue;

        isPlayed = true;
        renewSource (source);
    }

    if (! isPlayed)
        return;

    updateSources();
    data.removeProperty (SampleIds::NormalizedPeak, nullptr);
    setNormalized (isNormalized);
}

void ModulatorSamplerSound::setPurged (bool shouldBePurged)
{
    purgedWithSampler = shouldBePurged;
    purged = purgedByItself || purgedWithSampler;
    updateSources();
}

void ModulatorSamplerSound::setMicPurged (int micPosition, bool shouldBePurged)
{
    sources[(size_t) micPosition].purged = shouldBePurged;
    updateSources();
}

//==============================================================================
StreamingSamplerSound* ModulatorSamplerSound::getStreamingSound (int micPosition) const noexcept
{
    return juce::isPositiveAndBelow (micPosition, sources.size()) ? sources[(size_t) micPosition].sound.get() : nullptr;
}

StreamingSamplerSound::Ptr ModulatorSamplerSound::holdStreamingSound (int micPosition) const
{
    const juce::SpinLock::ScopedLockType sl (sourceLock);
    return getStreamingSound (micPosition);
}

} // namespace orva
