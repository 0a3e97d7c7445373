#include "core/macros/MPEData.h"
#include "core/controller/BlockRenderer.h"
#include "core/controller/MainController.h"
#include "core/controller/RootChain.h"
#include "core/threads/LockFreeDispatcher.h"
#include "core/tree/ProcessorIterator.h"

namespace orva
{

MPEData::MPEData (MainController* controller)
    : ControlledObject (controller)
{
}

Processor* MPEData::getRoot() const
{
    auto* chain = getController()->getRootChain();
    return chain != nullptr ? chain->getRootProcessor() : nullptr;
}

//==============================================================================
void MPEData::setMpeMode (bool shouldBeEnabled)
{
    // Wheels move all notes in one mode, and single notes in the other: their old positions would mean something else.
    if (mpeEnabled.exchange (shouldBeEnabled) != shouldBeEnabled)
    {
        getController()->getBlockRenderer().getIncomingEvents().requestWheelsAtRest();
        getController()->allNotesOff();
    }

    listeners.callWhileLocked ([=] (auto& l) { l.mpeModeChanged (shouldBeEnabled); });     // an interface may close meanwhile
}

void MPEData::addConnection (MpeModule* modulator, juce::NotificationType notification)
{
    auto* processor = modulator->getMpeProcessor();

    {
        const juce::ScopedLock sl (connectionLock);

        if (std::find (connections.begin(), connections.end(), processor) != connections.end())
            return;

        connections.emplace_back (processor);
    }

    processor->rememberStart();
    processor->addDeleteListener (this);
    modulator->mpeModulatorAssigned (modulator, true);

    if (notification != juce::dontSendNotification)
        sendAsyncNotificationMessage (modulator, MpeModulatorAdded);
}

void MPEData::removeConnection (MpeModule* modulator)
{
    if (modulator == nullptr)
        return;

    auto* processor = modulator->getMpeProcessor();

    if (! disconnect (processor))
    {
        sendConnectionsChanged();
        return;
    }

    if (processor->isInAudioTree())
        modulator->mpeModulatorAssigned (modulator, false);

    sendAsyncNotificationMessage (modulator, MpeModulatorRemoved);
}

bool MPEData::disconnect (Processor* processor)
{
    {
        const juce::ScopedLock sl (connectionLock);

        if (std::erase (connections, processor) == 0)
            return false;
    }

    processor->removeDeleteListener (this);
    return true;
}

void MPEData::processorDeleted (Processor* processor)
{
    if (auto* modulator = dynamic_cast<MpeModule*> (processor); modulator != nullptr && disconnect (processor))
        sendAsyncNotificationMessage (modulator, MpeModulatorRemoved);
}

std::vector<MpeModule*> MPEData::getConnectedModulators() const
{
    std::vector<MpeModule*> modulators;
    const juce::ScopedLock sl (connectionLock);

    for (const auto& connection : connections)
        if (auto* modulator = dynamic_cast<MpeModule*> (connection.get()))
            modulators.push_back (modulator);

    return modulators;
}

bool MPEData::isConnected (const MpeModule* modulator) const
{
    const auto connected = getConnectedModulators();
    return std::find (connected.begin(), connected.end(), modulator) != connected.end();
}

juce::StringArray MPEData::getListOfUnconnectedModulators (bool prettyNames) const
{
    juce::StringArray ids;

    for (Processor::Iterator<MpeModule> i (getRoot()); auto* modulator = i.getNextProcessor();)
        if (const auto& id = modulator->getMpeProcessor()->getId(); ! isConnected (modulator))
            ids.add (prettyNames ? getPrettyName (id) : id);

    return ids;
}

juce::String MPEData::getPrettyName (const juce::String& id)
{
    const auto isUpperCase = [] (juce::juce_wchar c) { return juce::CharacterFunctions::isUpperCase (c); };

    const auto name = id.replace ("MPE", {});
    juce::String pretty;

    for (int i = 0; i < name.length(); ++i)
    {
        if (i > 0 && isUpperCase (name[i]) && ! isUpperCase (name[i - 1]))
            pretty << " ";

        pretty << name.substring (i, i + 1);
    }

    return pretty;
}

void MPEData::reset()
{
    for (auto* modulator : getConnectedModulators())
    {
        auto* processor = modulator->getMpeProcessor();
        disconnect (processor);
        processor->restoreState ({});
        processor->setBypassed (true, juce::dontSendNotification);
        processor->sendChangeMessage();
    }
}

//==============================================================================
juce::ValueTree MPEData::exportAsValueTree() const
{
    juce::ValueTree tree ("MPEData");
    tree.setProperty ("Enabled", isMpeEnabled(), nullptr);

    for (auto* modulator : getConnectedModulators())
    {
        auto child = modulator->getMpeProcessor()->exportAsValueTree();

        for (const auto* name : { "EditorStates", "ChildProcessors" })
            child.removeChild (child.getChildWithName (name), nullptr);

        for (const auto* name : { "Type", "Intensity" })
            child.removeProperty (name, nullptr);

        tree.appendChild (child, nullptr);
    }

    return tree;
}

void MPEData::restoreFromValueTree (const juce::ValueTree& tree)
{
    getController()->getKillStateHandler().deferToThread (getRoot(), [this, tree] (Processor*)
    {
        restoreNow (tree);
        return SafeFunctionCall::Status::OK;
    }, KillStateHandler::TargetThread::SampleLoadingThread);
}

void MPEData::restoreNow (const juce::ValueTree& tree)
{
    reset();
    setMpeMode (tree.getProperty ("Enabled", false));

    for (const auto& saved : tree)
    {
        auto* processor = Processor::findProcessorWithId (getRoot(), saved["ID"].toString());

        if (auto* modulator = dynamic_cast<MpeModule*> (processor))
        {
            auto state = saved.createCopy();
            state.setProperty ("Type", "MPEModulator", nullptr);
            state.setProperty ("Intensity", 1.0, nullptr);
            state.appendChild (juce::ValueTree ("ChildProcessors"), nullptr);

            processor->rememberStart();
            processor->restoreFromValueTree (state);
            addConnection (modulator, juce::dontSendNotification);
        }
    }

    sendAsyncNotificationMessage (nullptr, MpeDataReloaded);
}

//==============================================================================
void MPEData::sendAsyncNotificationMessage (MpeModule* modulator, EventType type)
{
    const WeakReference<Processor> processor (modulator != nullptr ? modulator->getMpeProcessor() : nullptr);

    getController()->getLockFreeDispatcher().callOnMessageThread (this, [processor, type] (Dispatchable* target)
    {
        auto* assigned = dynamic_cast<MpeModule*> (processor.get());

        if (assigned != nullptr || type == MpeModeChanged || type == MpeDataReloaded)
            static_cast<MPEData*> (target)->notifyListeners (assigned, type);

        return Dispatchable::Status::OK;
    });
}

void MPEData::notifyListeners (MpeModule* modulator, EventType type)
{
    listeners.call ([=, this] (Listener& l)
    {
        if (&l == modulator)
            return;

        switch (type)
        {
            case MpeModeChanged:       l.mpeModeChanged (isMpeEnabled()); break;
            case MpeModulatorAdded:    l.mpeModulatorAssigned (modulator, true); break;
            case MpeModulatorRemoved:  l.mpeModulatorAssigned (modulator, false); break;
            case MpeDataReloaded:      l.mpeDataReloaded(); break;
        }
    });
}

void MPEData::sendConnectionsChanged()
{
    listeners.call ([] (auto& l) { l.mpeConnectionsChanged(); });
}

} // namespace orva
