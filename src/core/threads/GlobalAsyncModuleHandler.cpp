#include "core/threads/GlobalAsyncModuleHandler.h"

#include "core/controller/MainController.h"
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

    changeTree (What::Delete, [this, reference = juce::WeakReference<Processor> (module), remove]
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

/** At once where the thread may wait for silence: a script that has removed a module may make it again under its name. */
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
        deleteUnused (std::move (owned));
    }
}

/** Scripts may be using the module on other threads: they no longer find it, and those that had found it are waited for. */
void GlobalAsyncModuleHandler::deleteUnused (std::unique_ptr<Processor> module)
{
    const LockHelpers::SafeLock scripts (&mainController, LockHelpers::Type::ScriptLock, ! mainController.isBeingDestroyed());

    module->dropWeakReferences();
    mainController.getKillStateHandler().waitForAudioThread();
    module.reset();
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
}

} // namespace orva
