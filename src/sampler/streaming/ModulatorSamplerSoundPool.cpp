/*
 * Keeps loaded sounds in a list with an index by key, and monoliths in a second list, under one
 * lock. getSound looks a sound up with findSound, or has it made and adds it. A timer calls
 * dropUnusedSounds, which takes out the sounds that only the pool still holds, rebuilds the index
 * and goes on to the monoliths. What is dropped moves to a local list under the lock and is
 * deleted after its release.
 */
#include "sampler/streaming/ModulatorSamplerSoundPool.h"
#include "core/controller/MainController.h"
#include "core/controller/SampleManager.h"
#include "core/logging/DebugLogger.h"

namespace orva
{

ModulatorSamplerSoundPool::ModulatorSamplerSoundPool (MainController* controller, FileHandlerBase* fileHandler)
    : PoolBase (controller, fileHandler, FileHandlerBase::Samples)
{
}

ModulatorSamplerSoundPool::~ModulatorSamplerSoundPool()
{
    // The callback goes through the entries, so the timer stops before they are cleared.
    cleaner.stopTimer();
    entries.clear();
}

//==============================================================================
juce::int64 ModulatorSamplerSoundPool::makeKey (const Reference& reference, juce::int64 settings) noexcept
{
    // The product may wrap, and different samples may get the same key; findSound therefore
    // compares the entries too.
    return (juce::int64) ((juce::uint64) reference.getHashCode() * 1000003 + (juce::uint64) settings);
}

StreamingSamplerSound::Ptr ModulatorSamplerSoundPool::findSound (const Reference& reference, const OlacMonolithInfo* monolith,
                                                                 juce::int64 settings) const
{
    const juce::ScopedLock sl (listLock);

    // The key leaves out the monolith, and sounds made without sharing can repeat it, so there may
    // be several candidates. The pointer is copied under the lock, which raises its count before
    // dropUnusedSounds can look.
    for (auto [place, end] = places.equal_range (makeKey (reference, settings)); place != end; ++place)
        if (const auto& entry = entries[place->second];
            entry.reference == reference && entry.reference.getFile() == reference.getFile() && entry.settings == settings && entry.sound->getMonolith() == monolith)
            return entry.sound;

    return {};
}

ModulatorSamplerSoundPool::SharedSound ModulatorSamplerSoundPool::getSound (const Reference& reference, const OlacMonolithInfo* monolith,
                                                                            juce::int64 settings,
                                                                            const std::function<StreamingSamplerSound::Ptr()>& createSound)
{
    if (allowDuplicateSamples)
        if (auto sound = findSound (reference, monolith, settings))
            return { sound, true };

    // Runs without the lock, so other threads needn't wait for the loading. If it throws, the
    // lists are unchanged. It has to give a sound, since entries are used without a null test.
    auto sound = createSound();
    const juce::ScopedLock sl (listLock);
    // Comes before the push, while size() is still the place of the new entry: 3 when there are
    // three.
    places.emplace (makeKey (reference, settings), entries.size());
    entries.push_back ({ reference, settings, sound });
    return { sound, false };
}

template <typename List, typename IsUnused>
static List takeOut (List& list, IsUnused&& isUnused)
{
    // If b and d are unused in A, b, C, d, the list keeps A, C in their order and b, d are
    // returned.
    const auto firstUnused = std::stable_partition (list.begin(), list.end(), std::not_fn (isUnused));
    List unused (std::make_move_iterator (firstUnused), std::make_move_iterator (list.end()));
    list.erase (firstUnused, list.end());
    return unused;
}

void ModulatorSamplerSoundPool::dropUnusedSounds()
{
    std::vector<Entry> unused;      // deleted without the lock

    {
        const juce::ScopedLock sl (listLock);
        // A count of 1 is the pool's own pointer. Nobody can get another from findSound while the
        // lock is held.
        unused = takeOut (entries, [] (const Entry& e) { return e.sound->getReferenceCount() == 1; });

        if (unused.empty())
            return;

        // Removal moves later entries forward, so the old places no longer hold.
        places.clear();

        for (size_t i = 0; i < entries.size(); ++i)
            places.emplace (makeKey (entries[i].reference, entries[i].settings), i);
    }

    dropUnusedMonoliths();
}

juce::int64 ModulatorSamplerSoundPool::getPreloadMemoryUsage() const
{
    if (getController()->getSampleManager().isPreloading())
        return 0;

    const juce::ScopedLock sl (listLock);
    juce::int64 numBytes = 0;

    // A shared sound has one entry, so it counts once however many samplers play it.
    for (const auto& entry : entries)
        numBytes += entry.sound->getMemoryUsage();

    return numBytes;
}

//==============================================================================
OlacMonolithInfo::Ptr ModulatorSamplerSoundPool::findMonolith (const juce::String& monolithReference, const juce::ValueTree& sampleMap) const
{
    // The copied pointers keep the monoliths alive while they are checked, even if the pool drops
    // them meanwhile.
    std::vector<OlacMonolithInfo::Ptr> monoliths;

    {
        const juce::ScopedLock sl (listLock);
        monoliths = loadedMonoliths;
    }

    // Without the lock, which displays take, since the disk may hang.
    for (const auto& monolith : monoliths)
        if (monolith->hasReference (monolithReference) && monolith->isUpToDate() && monolith->hasSamplesOf (sampleMap))
            return monolith;

    return {};
}

OlacMonolithInfo::Ptr ModulatorSamplerSoundPool::loadMonolith (const juce::ValueTree& sampleMap, const juce::Array<juce::File>& channelFiles)
{
    dropUnusedMonoliths();

    try
    {
        // Throws when the map or a file doesn't fit, in which case nothing is added to the list.
        OlacMonolithInfo::Ptr monolith (new OlacMonolithInfo (sampleMap, channelFiles));

        {
            const juce::ScopedLock sl (listLock);
            loadedMonoliths.push_back (monolith);
        }

        sendChangeMessage();
        return monolith;
    }
    catch (const SampleLoadingError& error)
    {
        getController()->getDebugLogger().logMessage (error.getText());
        getController()->postOverlayMessage (OverlayMessageBroadcaster::CustomError, error.getText());
        return {};
    }
}

void ModulatorSamplerSoundPool::dropUnusedMonoliths()
{
    std::vector<OlacMonolithInfo::Ptr> unused;

    {
        const juce::ScopedLock sl (listLock);
        unused = takeOut (loadedMonoliths, [] (const auto& monolith) { return monolith->getReferenceCount() == 1; });
    }

    // Sent even if no monolith was unused: dropUnusedSounds relies on it to announce the sounds it
    // removed.
    sendChangeMessage();
}

//==============================================================================
void ModulatorSamplerSoundPool::increaseNumOpenFileHandles()
{
    StreamingSamplerSoundPool::increaseNumOpenFileHandles();
    sendChangeMessage();
}

void ModulatorSamplerSoundPool::decreaseNumOpenFileHandles()
{
    StreamingSamplerSoundPool::decreaseNumOpenFileHandles();
    sendChangeMessage();
}

int ModulatorSamplerSoundPool::getNumLoadedFiles() const
{
    const juce::ScopedLock sl (listLock);
    return (int) entries.size();
}

PoolBase::Reference ModulatorSamplerSoundPool::getReference (int index) const
{
    const juce::ScopedLock sl (listLock);
    // An index that is out of range, perhaps since entries were dropped, gives an empty reference.
    return juce::isPositiveAndBelow (index, entries.size()) ? entries[(size_t) index].reference : Reference();
}

void ModulatorSamplerSoundPool::clearData()
{
    std::vector<Entry> dropped;

    {
        const juce::ScopedLock sl (listLock);
        // Sounds that others hold live on, but a later getSound won't find them and makes new
        // ones. The monoliths stay.
        dropped.swap (entries);
        places.clear();
    }
}

juce::StringArray ModulatorSamplerSoundPool::getTextDataForId (int index) const
{
    return { getReference (index).getReferenceText() };
}

} // namespace orva
