#include "sampler/maps/SampleMap.h"
#include "base/notices/DelayedFunctionCaller.h"
#include "core/controller/MainController.h"
#include "core/controller/SampleManager.h"
#include "core/pools/FrontendHandler.h"
#include "core/pools/PoolCollection.h"
#include "core/threads/LockHelpers.h"
#include "sampler/ModulatorSampler.h"

namespace orva
{

SampleMap::ChangeWatcher::ChangeWatcher (const juce::ValueTree& tree) : data (tree)
{
    data.addListener (this);
}

SampleMap::SampleMap (ModulatorSampler& s) : sampler (s)
{
    changeWatcher = std::make_unique<ChangeWatcher> (data);
    data.addListener (this);
    fileChanges->addListener (this);
}

SampleMap::~SampleMap()
{
    fileChanges->removeListener (this);
    data.removeListener (this);
    closePoolEntry();
}

//==============================================================================
juce::ValueTree SampleMap::getData() const
{
    const juce::ScopedLock sl (stateLock);
    return data;
}

std::shared_ptr<PoolEntry<juce::ValueTree>> SampleMap::getPoolEntry() const
{
    const juce::ScopedLock sl (stateLock);
    return poolEntry.getEntry();
}

SampleMap::Reference SampleMap::getReference() const
{
    const auto entry = getPoolEntry();
    return entry != nullptr ? entry->reference : Reference();
}

juce::Identifier SampleMap::getId() const
{
    const auto id = getData()["ID"].toString();
    return id.isEmpty() ? juce::Identifier() : juce::Identifier (id);
}

int SampleMap::getNumEdits() const
{
    const juce::ScopedLock sl (stateLock);
    return changeWatcher->numEdits;
}

FileHandlerBase& SampleMap::getFileHandler() const
{
    const juce::ScopedLock sl (stateLock);

    if (auto* pool = currentPool.get())
        return *pool->getFileHandler();

    return sampler.getController()->getSampleManager().getFileHandler();
}

ModulatorSamplerSoundPool& SampleMap::getSoundPool() const
{
    return dynamic_cast<ModulatorSamplerSoundPool&> (*getFileHandler().getPoolCollection().getPool (FileHandlerBase::Samples));
}

//==============================================================================
ModulatorSamplerSound::Ptr SampleMap::findSound (const juce::ValueTree& sampleNode) const
{
    return sampler.findSound (sampleNode);
}

bool SampleMap::hasMissingSamples() const
{
    for (ModulatorSampler::SoundIterator sounds (sampler); auto sound = sounds.next();)
        if (! sound->doAllFilesExist() || sound->findUnreadableFile().isNotEmpty())
            return true;

    return false;
}

//==============================================================================
void SampleMap::valueTreePropertyChanged (juce::ValueTree& tree, const juce::Identifier& id)
{
    if (loading || tree == data)
        return;

    // A copy: the sound may add properties to the node, which moves those that are there.
    if (const auto sound = findSound (tree.getParent() == data ? tree : tree.getParent()))     // or a microphone's
        notifier.queuePropertyChange (*sound, id, juce::var (tree[id]));
}

void SampleMap::valueTreeChildAdded (juce::ValueTree& parent, juce::ValueTree& child)
{
    if (parent != data)
        return;     // a microphone of a sample

    if (directEdit)
    {
        addSoundForTree (child);
        return;
    }

    sampler.killAllVoicesAndCall ([child] (ModulatorSampler& s)
    {
        const LockHelpers::SafeLock lock (s.getController(), LockHelpers::Type::SampleLock);

        if (child.getParent() == s.getSampleMap().data)     // it may have been removed meanwhile
            s.getSampleMap().addSoundForTree (child);
    }, false);
}

void SampleMap::valueTreeChildRemoved (juce::ValueTree& parent, juce::ValueTree& child, int)
{
    if (parent != data)
        return;

    if (directEdit)
        sampler.removeSoundForTree (child);
    else
        sampler.killAllVoicesAndCall ([child] (ModulatorSampler& s) { s.removeSoundForTree (child); }, false);
}

void SampleMap::addSoundForTree (const juce::ValueTree& sampleNode)
{
    const LockHelpers::SafeLock lock (sampler.getController(), LockHelpers::Type::SampleLock);  // the sound writes into its node
    const ModulatorSamplerSound::Ptr sound (new ModulatorSamplerSound (*this, sampleNode, monolithInfo));
    sampler.addSamplerSound (*sound);
    sound->reportFiles();
    sendSoundCountMessage();
}

void SampleMap::filesHaveChanged (const FileChanges::Files& files)
{
    // An edited map is the user's own.
    if (const auto entry = getPoolEntry(); entry != nullptr && files.isBehind (entry->reference.getFile(), entry->getVersion()) && ! wasEdited())
        return sampler.loadSampleMap (entry->reference);

    ModulatorSampler::SoundIterator sounds (sampler);

    // Sounds that are loading may have read the old audio, or none, but can't tell yet: this comes back to them a moment later.
    if (! sounds.canRead() || sampler.getController()->getSampleManager().isPreloading())
    {
        constexpr int delay = 30;
        new DelayedFunctionCaller ([self = WeakReference<SampleMap> (this), files] { if (self != nullptr) self->filesHaveChanged (files); }, delay);
        return;
    }

    while (const auto sound = sounds.next())
        if (sound->isBehind (files))
            notifier.queuePropertyChange (*sound, SampleIds::FileName, juce::var (sound->getData()[SampleIds::FileName]));
}

void SampleMap::sendSoundCountMessage()
{
    if (loading)
    {
        soundsChangedWhileLoading = true;
        return;
    }

    getSoundPool().sendChangeMessage();
    sampler.sendChangeMessage();
    notifier.notifySampleAmountChanged();
}

} // namespace orva
