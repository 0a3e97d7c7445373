#include "core/threads/GlobalAsyncModuleHandler.h"

#include "core/controller/MainController.h"
#include "core/controller/SampleManager.h"
#include "core/macros/MacroManager.h"
#include "core/threads/LockFreeDispatcher.h"
#include "core/threads/LockHelpers.h"
#include "core/tree/ProcessorIterator.h"

namespace orva
{

using TargetThread = KillStateHandler::TargetThread;

GlobalAsyncModuleHandler::GlobalAsyncModuleHandler (MainController& c) noexcept : mainController (c) {}

GlobalAsyncModuleHandler::~GlobalAsyncModuleHandler()
{
    deletePendingModules();
}

//==============================================================================
void GlobalAsyncModuleHandler::addAsync (Processor* module, const SafeFunctionCall::Function& insert)
{
    changeTree (What::Add, [this, module, insert]
    {
        if (insert (module) == SafeFunctionCall::Status::OK)
            addPendingUIJob (module, What::Add);
    });
}

void GlobalAsyncModuleHandler::removeAsync (Processor* module, const SafeFunctionCall::Function& remove)
{
    if (remove == nullptr)
        return addPendingUIJob (module, What::Delete);

    module->setPendingDelete (true);

    changeTree (What::Delete, [this, reference = WeakReference<Processor> (module), remove]
    {
        auto* p = reference.get();

        if (p == nullptr)
            return;

        if (remove (p) == SafeFunctionCall::Status::OK)
            addPendingUIJob (p, What::Delete);
        else
            p->setPendingDelete (false);
    });
}

/** Changes the tree at once where the thread may wait for silence: a script that has removed a module may make it again under its name. */
void GlobalAsyncModuleHandler::changeTree (What what, const std::function<void()>& change)
{
    const auto changeUnderLock = [this, change] (Processor*)
    {
        const LockHelpers::SafeLock scripts (&mainController, LockHelpers::Type::ScriptLock, ! mainController.isBeingDestroyed());
        change();
        return SafeFunctionCall::Status::OK;
    };

    auto& killState = mainController.getKillStateHandler();
    auto* root = getRootProcessor (&mainController);

    // The root stands in for the module: work on one that is about to go is skipped.
    if (killState.getCurrentThread() == TargetThread::MessageThread && ! (what == What::Delete && mainController.isBeingDestroyed()))
    {
        killState.deferToThread (root, changeUnderLock, TargetThread::SampleLoadingThread);
        return;
    }

    const SuspendHelpers::ScopedTicket ticket (&mainController);
    killState.waitUntilVoicesAreKilled();
    changeUnderLock (root);
}

//==============================================================================
/** A module may remove others while it goes, as slots do with their effect. */
static void deleteAll (std::vector<std::unique_ptr<Processor>>& modules)
{
    std::exchange (modules, {}).clear();
}

static void rebuildParent (Processor& module)
{
    if (auto* parent = module.getParentProcessor())
        parent->sendRebuildMessage (true);
}

void GlobalAsyncModuleHandler::addPendingUIJob (Processor* module, What what)
{
    if (what == What::Delete)
    {
        module->setPendingDelete (true);

        const juce::ScopedLock lock (pendingLock);
        pendingModules.emplace_back (module);
    }

    if (mainController.isBeingDestroyed())
    {
        finish (module, what);
        return;
    }

    mainController.getLockFreeDispatcher().callOnMessageThread (module, [this, what] (Dispatchable* target)
    {
        // A script that removes its own module is still running here: it goes with the next tick.
        if (what == What::Delete && LockHelpers::isLockedBySameThread (&mainController, LockHelpers::Type::ScriptLock))
            return Dispatchable::Status::notExecuted;

        finish (static_cast<Processor*> (target), what);
        return Dispatchable::Status::OK;
    });
}

void GlobalAsyncModuleHandler::finish (Processor* module, What what)
{
    if (what == What::Add)
    {
        rebuildParent (*module);
        return;
    }

    auto owned = takePending (module);

    if (owned != nullptr)
    {
        mainController.getMacroManager().forgetProcessor (*owned);
        owned->notifyDeleteListeners();
        rebuildParent (*owned);
        unusedModules.push_back (std::move (owned));
        deleteUnused();
    }
}

/** Scripts use modules with their lock held, and the sample-loading thread while it loads samples into them. Both may take seconds, so
    the interface doesn't wait for them but tries again. The audio thread leaves its block soon and is waited for. */
void GlobalAsyncModuleHandler::deleteUnused()
{
    stopTimer();

    if (mainController.isBeingDestroyed())
        return deleteAll (unusedModules);

    const LockHelpers::TryLock scripts (mainController, LockHelpers::Type::ScriptLock);
    const std::unique_lock loading (mainController.getSampleManager().getCallLock(), std::try_to_lock);

    if (! (scripts.isLocked() && loading))
        return startTimer (20);

    for (auto& module : unusedModules)
        module->dropWeakReferences();

    mainController.getKillStateHandler().waitForAudioThread();
    deleteAll (unusedModules);
}

std::unique_ptr<Processor> GlobalAsyncModuleHandler::takePending (Processor* module)
{
    const juce::ScopedLock lock (pendingLock);

    const auto entry = std::find_if (pendingModules.begin(), pendingModules.end(), [module] (const auto& m) { return module == nullptr || m.get() == module; });

    if (entry == pendingModules.end())
        return {};

    auto owned = std::move (*entry);
    pendingModules.erase (entry);
    return owned;
}

void GlobalAsyncModuleHandler::deletePendingModules()
{
    while (auto owned = takePending (nullptr))
        owned->notifyDeleteListeners();

    deleteAll (unusedModules);
}

} // namespace orva
