#include "core/controller/MainController.h"

#include "base/notices/PooledUIUpdater.h"
#include "core/controller/CodeHandler.h"
#include "core/controller/ControlledObject.h"
#include "core/controller/CustomKeyboardState.h"
#include "core/controller/EventIdTable.h"
#include "core/controller/ProcessorChangeHandler.h"
#include "core/controller/SampleManager.h"
#include "core/controller/TempoListener.h"
#include "core/macros/MacroManager.h"
#include "core/settings/GlobalSettingManager.h"
#include "core/threads/JavascriptThreadPool.h"
#include "core/threads/LockFreeDispatcher.h"
#include "core/threads/LockHelpers.h"

namespace orva
{

MainController::MainController (GlobalSettingManager& s, ControllerParts p)
    : settings (s),
      parts (std::move (p)),
      uiUpdater (std::make_unique<PooledUIUpdater>()),
      javascriptThreadPool (std::make_unique<JavascriptThreadPool> (this)),
      codeHandler (std::make_unique<CodeHandler>()),
      eventIdTable (std::make_unique<EventIdTable>()),
      lockFreeDispatcher (std::make_unique<LockFreeDispatcher> (*this)),
      processorChangeHandler (std::make_unique<ProcessorChangeHandler>()),
      keyboardState (std::make_unique<CustomKeyboardState>()),
      sampleManager (std::make_unique<SampleManager> (*this)),
      macroManager (std::make_unique<MacroManager> (this)),
      killStateHandler (std::make_unique<KillStateHandler> (*this)),
      asyncModuleHandler (std::make_unique<GlobalAsyncModuleHandler> (*this))
{
    keyboardState->enablePooledUpdate (uiUpdater.get());

    if (parts.createLookAndFeel != nullptr)
        lookAndFeel = parts.createLookAndFeel (*this);

    startTimer (500);
}

MainController::~MainController()
{
    stopTimer();
    beginDestruction();
    masterReference.clear();

    // What still waits in their queues returns its tickets to the kill state, which goes next.
    sampleManager.reset();
    javascriptThreadPool.reset();
}

void MainController::beginDestruction()
{
    if (beingDestroyed.exchange (true))
        return;

    for (const auto& object : juce::Array (controlledObjects))
    {
        if (object != nullptr)
        {
            object->controllerIsClosing();
            object->controller = nullptr;
        }
    }

    controlledObjects.clear();

    javascriptThreadPool->stop();
    sampleManager->stopThread (5000);
    killStateHandler->quit();
    asyncModuleHandler->deletePendingModules();
}

void MainController::setRootChain (RootChain* newRoot)
{
    const LockHelpers::SafeLock lock (this, LockHelpers::Type::AudioLock);
    rootChain = newRoot;
}

SampleThreadPool& MainController::getSampleThreadPool() noexcept
{
    return sampleManager->getThreadPool();
}

//==============================================================================
void MainController::addControlledObject (ControlledObject* object)
{
    controlledObjects.add (object);
}

void MainController::removeControlledObject (ControlledObject* object)
{
    controlledObjects.removeIf ([object] (const auto& entry) { return entry == object; });
}

void MainController::timerCallback()
{
    controlUndoManager.beginNewTransaction();
}

//==============================================================================
void MainController::addTempoListener (TempoListener* listener)
{
    const LockHelpers::SafeLock lock (this, LockHelpers::Type::AudioLock);
    tempoListeners.addIfNotAlreadyThere (listener);
}

void MainController::removeTempoListener (TempoListener* listener)
{
    const LockHelpers::SafeLock lock (this, LockHelpers::Type::AudioLock);
    tempoListeners.removeAllInstancesOf (listener);
}

void MainController::setHostBpm (double newTempo)
{
    settings.tempoOverride = newTempo > 0.0 ? juce::jlimit (32.0, 280.0, newTempo) : -1.0;
    updateTempo();
}

void MainController::updateTempo()
{
    const auto override = settings.tempoOverride.load();
    const auto newTempo = override > 0.0 ? override : reportedTempo.load();

    if (tempo.exchange (newTempo) != newTempo)
        for (const auto& listener : tempoListeners)
            if (listener != nullptr)
                listener->tempoChanged (newTempo);
}

//==============================================================================
void MainController::setCurrentScriptLookAndFeel (juce::ReferenceCountedObject* object)
{
    const auto wasScripted = scriptLookAndFeel != nullptr;
    scriptLookAndFeel = object;

    const auto& create = object != nullptr ? parts.createScriptedLookAndFeel : parts.createLookAndFeel;

    if ((object != nullptr || wasScripted) && create != nullptr)
        lookAndFeel = create (*this);
}

} // namespace orva
