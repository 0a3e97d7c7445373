#include "scripting/objects/ModuleHandler.h"
#include "core/controller/MainController.h"
#include "core/factory/FactoryType.h"
#include "core/tree/ChainHandler.h"
#include "scripting/processors/JavascriptProcessor.h"

namespace orva::ApiHelpers
{

using Status = SafeFunctionCall::Status;

static bool isOnAudioThread (MainController& controller)
{
    return controller.getKillStateHandler().getCurrentThread() == KillStateHandler::TargetThread::AudioThread;
}

ScopedSilence::ScopedSilence (MainController& controller, JavascriptProcessor* script) : ticket (&controller)
{
    if (! ticket.isHeld())
        return;

    auto milliseconds = 1000;
    controller.getKillStateHandler().waitUntilVoicesAreKilled (&milliseconds);

    if (script != nullptr)
        script->extendTimeOut (milliseconds);
}

//==============================================================================
ModuleHandler::ModuleHandler (JavascriptProcessor* s) : script (s) {}

static Processor* findModule (Chain::Handler& handler, const juce::String& id)
{
    for (int i = 0; i < handler.getNumProcessors(); ++i)
        if (auto* module = handler.getProcessor (i); module->getId() == id)
            return module;

    return nullptr;
}

/** Inserts the module when it is called. If that never happens, the module goes with the function. */
static SafeFunctionCall::Function insertInto (Chain& chain, std::unique_ptr<Processor> newModule, int index)
{
    const juce::WeakReference<Processor> target (dynamic_cast<Processor*> (&chain));
    const auto module = std::make_shared<std::unique_ptr<Processor>> (std::move (newModule));

    return [=] (Processor*)
    {
        auto* liveChain = dynamic_cast<Chain*> (target.get());

        if (liveChain == nullptr)
            return Status::cancelled;

        liveChain->getHandler()->add (std::move (*module), liveChain->getHandler()->getProcessor (index));
        return Status::OK;
    };
}

Processor* ModuleHandler::addModule (Chain& chain, const juce::String& type, const juce::String& id, int index)
{
    if (auto* existing = findModule (*chain.getHandler(), id))
        return existing;

    auto& controller = *dynamic_cast<Processor&> (chain).getMainController();

    if (isOnAudioThread (controller))
        throw juce::String ("Modules can't be added from the audio thread!");

    const ScopedSilence silence (controller, script.get());
    auto module = type.isNotEmpty() ? chain.getFactoryType()->createProcessorByType (type, id) : nullptr;

    if (module == nullptr)
        throw "Module with type " + type + " could not be generated.";

    auto* result = module.get();
    controller.getGlobalAsyncModuleHandler().addAsync (result, insertInto (chain, std::move (module), index));
    return result;
}

void ModuleHandler::removeModule (Processor* module)
{
    if (module == nullptr)
        return;

    auto& controller = *module->getMainController();

    if (isOnAudioThread (controller))
        throw juce::String ("Effects can't be removed from the audio thread!");

    controller.getGlobalAsyncModuleHandler().removeAsync (module, [] (Processor* p)
    {
        auto* chain = dynamic_cast<Chain*> (p->getParentProcessor());
        auto removed = chain != nullptr ? chain->getHandler()->remove (p) : nullptr;

        // The asynchronous handler deletes what was taken out.
        return removed.release() != nullptr ? Status::OK : Status::cancelled;
    });
}

} // namespace orva::ApiHelpers
