#include "scripting/processors/NetworkHolder.h"
#include "base/data/FloatSanitizers.h"
#include "base/events/OrvaEvent.h"
#include "core/controller/MainController.h"
#include "core/threads/LockFreeDispatcher.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva
{

static const juce::Identifier networksId ("Networks");

static std::atomic<ScriptNetwork::Creator> networkCreator { nullptr };

void ScriptNetwork::setCreator (Creator newCreator)                 { networkCreator = newCreator; }
ScriptNetwork::Creator ScriptNetwork::getCreator() noexcept         { return networkCreator; }

void ScriptNetwork::stopVoice (int voiceIndex, const OrvaEvent& noteOn)
{
    auto noteOff = noteOn;
    noteOff.setType (OrvaEvent::Type::NoteOff);
    handleEvent (noteOff, voiceIndex);
}

bool ScriptNetwork::processForModule (const Block& block)
{
    const auto goesOn = process (block);

    for (int i = 0; i < block.numChannels; ++i)
        if (! FloatSanitizers::areFinite (block.channels[i], block.numSamples))
            FloatSanitizers::sanitizeValues (block.channels[i], block.numSamples);

    return goesOn;
}

//==============================================================================
NetworkHolder::NetworkHolder (MainController* c) : controller (c) {}

NetworkHolder::~NetworkHolder()
{
    jassert (networks.empty());     // the module's destructor releases them
}

bool NetworkHolder::isOnAudioThread() const noexcept
{
    return controller->getKillStateHandler().isOnAudioThread();
}

//==============================================================================
std::vector<ScriptNetwork::Ptr> NetworkHolder::getNetworks() const
{
    const juce::SpinLock::ScopedLockType l (lock);
    return networks;
}

ScriptNetwork::Ptr NetworkHolder::getActiveNetwork() const
{
    const juce::SpinLock::ScopedLockType l (lock);
    return networks.empty() ? nullptr : networks.back();
}

ScriptNetwork::Ptr NetworkHolder::findNetwork (const juce::String& id) const
{
    for (auto& network : getNetworks())
        if (network->getNetworkId() == id)
            return network;

    return nullptr;
}

ScriptNetwork::Ptr NetworkHolder::getOrCreateNetwork (const juce::String& id)
{
    wantedId = id;

    if (auto existing = findNetwork (id))
        return existing;

    juce::ValueTree root ("Node");
    root.setProperty ("FactoryPath", "container.chain", nullptr);
    root.setProperty ("ID", id, nullptr);

    juce::ValueTree tree ("Network");
    tree.setProperty ("ID", id, nullptr);
    tree.appendChild (root, nullptr);

    const auto network = create (tree);

    if (network != nullptr)
    {
        {
            const juce::SpinLock::ScopedLockType l (lock);
            networks.push_back (network);
        }

        activateLast();
    }

    return network;
}

void NetworkHolder::setScriptStarting (bool isStarting)
{
    for (auto& network : getNetworks())
        network->setScriptStarting (isStarting);
}

void NetworkHolder::activateWantedNetwork()
{
    {
        const juce::SpinLock::ScopedLockType l (lock);
        const auto wanted = std::find_if (networks.begin(), networks.end(), [this] (auto& network) { return network->getNetworkId() == wantedId; });

        if (wanted == networks.end() || wanted + 1 == networks.end())
            return;

        std::rotate (wanted, wanted + 1, networks.end());
    }

    activateLast();
}

ScriptNetwork::Ptr NetworkHolder::create (const juce::ValueTree& tree)
{
    const auto creator = ScriptNetwork::getCreator();
    return creator != nullptr ? creator (dynamic_cast<ProcessorWithScriptingContent&> (*this), tree, wantsPolyphonicNetworks()) : nullptr;
}

/** Returns when the audio thread has left the one that was active. */
void NetworkHolder::activateLast()
{
    const auto last = getActiveNetwork();
    audioNetwork.install (last != nullptr ? std::make_unique<const ScriptNetwork::Ptr> (last) : nullptr);
}

//==============================================================================
void NetworkHolder::saveNetworks (juce::ValueTree& moduleTree) const
{
    auto tree = unreadNetworks.isValid() ? unreadNetworks.createCopy() : juce::ValueTree (networksId);

    for (auto& network : getNetworks())
        tree.appendChild (network->copyTree(), nullptr);

    if (tree.getNumChildren() > 0)
        moduleTree.appendChild (tree, nullptr);
}

void NetworkHolder::restoreNetworks (const juce::ValueTree& moduleTree)
{
    const auto tree = moduleTree.getChildWithName (networksId);

    if (! tree.isValid())
        return;

    if (ScriptNetwork::getCreator() == nullptr)
    {
        unreadNetworks = tree.createCopy();
        return;
    }

    Networks restored;

    for (const auto& child : tree)
        if (const auto network = create (child.createCopy()))
            restored.push_back (network);

    {
        const juce::SpinLock::ScopedLockType l (lock);
        networks.swap (restored);
    }

    activateLast();
    retire (std::move (restored));
}

/** The audio thread has left them. */
void NetworkHolder::retire (Networks unused)
{
    if (unused.empty())
        return;

    {
        const juce::SpinLock::ScopedLockType l (lock);
        std::move (unused.begin(), unused.end(), std::back_inserter (retired));
    }

    controller->getLockFreeDispatcher().callOnMessageThread (dynamic_cast<Processor*> (this), [] (Dispatchable* module)
    {
        dynamic_cast<NetworkHolder*> (module)->deleteRetired();
        return Dispatchable::Status::OK;
    });
}

void NetworkHolder::restoreNetworkValues (const juce::ValueTree& moduleState, const juce::ValueTree& startState)
{
    const auto find = [] (const juce::ValueTree& state, const juce::String& id) { return state.getChildWithName (networksId).getChildWithProperty ("ID", id); };

    for (const auto& network : getNetworks())
        network->restoreValues (find (moduleState, network->getNetworkId()), find (startState, network->getNetworkId()));
}

void NetworkHolder::deleteRetired()
{
    Networks deleted;
    const juce::SpinLock::ScopedLockType l (lock);
    deleted.swap (retired);
}

void NetworkHolder::releaseNetworks()
{
    audioNetwork.install (nullptr);

    {
        Networks released;
        const juce::SpinLock::ScopedLockType l (lock);
        released.swap (networks);
    }

    deleteRetired();
}

} // namespace orva
