#include "base/text/RegexFunctions.h"
#include "core/controller/MainController.h"
#include "core/threads/LockHelpers.h"
#include "sampler/ModulatorSampler.h"
#include "sampler/ModulatorSamplerVoice.h"
#include "sampler/maps/SampleMap.h"

namespace orva
{

ModulatorSampler::SoundIterator::SoundIterator (const ModulatorSampler& s)
    : sampler (s), reader (s.soundListLock)
{
}

ModulatorSamplerSound::Ptr ModulatorSampler::SoundIterator::next()
{
    if (! reader.canRead() || index >= sampler.getNumSounds())
        return {};

    return static_cast<ModulatorSamplerSound*> (sampler.getSound (index++).get());
}

//==============================================================================
void ModulatorSampler::loadSampleMap (const PoolHelpers::Reference& reference)
{
    killAllVoicesAndCall ([reference] (ModulatorSampler& s) { s.getSampleMap().loadSampleMap (reference); });
}

void ModulatorSampler::loadEmbeddedValueTree (const juce::ValueTree& sampleMapTree)
{
    killAllVoicesAndCall ([sampleMapTree] (ModulatorSampler& s) { s.getSampleMap().loadEmbedded (sampleMapTree); }, false);
}

void ModulatorSampler::addSamplerSound (ModulatorSamplerSound& sound)
{
    for (int i = 0; i < sound.getNumMicPositions(); ++i)
        preloadSample (sound, i);

    const LockHelpers::SafeLock lock (getController(), LockHelpers::Type::SampleLock);
    const SoundListLock::ScopedWriter writer (soundListLock);
    addSound (&sound);
}

void ModulatorSampler::removeSoundForTree (const juce::ValueTree& sampleNode)
{
    ModulatorSamplerSound::Ptr removed;

    {
        const LockHelpers::SafeLock lock (getController(), LockHelpers::Type::SampleLock);
        const SoundListLock::ScopedWriter writer (soundListLock);

        for (int i = 0; i < getNumSounds() && removed == nullptr; ++i)
        {
            auto* sound = static_cast<ModulatorSamplerSound*> (getSound (i).get());

            if (sound->getData() != sampleNode)
                continue;

            removed = sound;
            removed->markAsRemoved();
            resetVoicesOf (*removed);
            removeSound (i);
        }
    }

    if (removed != nullptr)
        refreshMemoryUsage();

    getSampleMap().sendSoundCountMessage();
}

void ModulatorSampler::resetVoicesOf (const ModulatorSamplerSound& sound)
{
    for (int i = 0; i < Synthesiser::getNumVoices(); ++i)
        if (auto* voice = getSynthVoice (i); voice->getCurrentlyPlayingSound().get() == &sound)
            voice->resetVoice();
}

void ModulatorSampler::deleteAllSounds()
{
    if (getNumSounds() == 0)
        return;

    resetVoicesNow();
    std::vector<ModulatorSamplerSound::Ptr> removed;    // deleted without the locks

    {
        const LockHelpers::SafeLock lock (getController(), LockHelpers::Type::SampleLock);
        const SoundListLock::ScopedWriter writer (soundListLock);

        for (SoundIterator sounds (*this); auto sound = sounds.next();)
        {
            sound->markAsRemoved();
            removed.push_back (sound);
        }

        clearSounds();
    }

    removed.clear();
    getSampleMap().getSoundPool().dropUnusedMonoliths();
    refreshMemoryUsage();
    getSampleMap().sendSoundCountMessage();
}

void ModulatorSampler::refreshMemoryUsage()
{
    constexpr auto buffersForEachVoice = 4;
    const auto isMonolith = getSampleMap().isMonolith();
    setStreamingBufferDataType (! isMonolith);

    auto numBytes = (juce::int64) bufferSize * numMicPositions * (isMonolith ? 2 : 4) * buffersForEachVoice * voiceAmount;

    for (SoundIterator sounds (*this); auto sound = sounds.next();)
        for (int i = 0; i < numMicPositions; ++i)
            if (const auto source = sound->holdStreamingSound (i))
                numBytes += source->getMemoryUsage();

    memoryUsage = numBytes;
    sendChangeMessage();
    getSampleMap().getSoundPool().sendChangeMessage();
}

//==============================================================================
void ModulatorSampler::selectSoundsByRegex (const juce::String& pattern, ModulatorSampler* sampler, juce::SelectedItemSet<ModulatorSamplerSound::Ptr>& selection)
{
    const auto isSubtracting = pattern.startsWith ("sub:"), isAdding = pattern.startsWith ("add:");
    const auto expression = isSubtracting || isAdding ? pattern.substring (4) : pattern;

    if (! isSubtracting && ! isAdding)
        selection.deselectAll();

    for (SoundIterator sounds (*sampler); auto sound = sounds.next();)
    {
        if (! RegexFunctions::matchesWildcard (expression, sound->getPropertyValueAsText (SampleIds::FileName)))
            continue;

        if (isSubtracting)
            selection.deselect (sound);
        else
            selection.addToSelection (sound);
    }
}

} // namespace orva
