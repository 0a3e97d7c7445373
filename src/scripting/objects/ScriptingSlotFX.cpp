#include "scripting/objects/ScriptingSlotFX.h"
#include "core/controller/MainController.h"
#include "core/controller/SampleManager.h"
#include "core/effects/EffectProcessor.h"
#include "core/effects/EffectSlot.h"
#include "core/threads/LockFreeDispatcher.h"
#include "scripting/objects/ScriptingEffect.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ScriptingObjects
{

ScriptingSlotFX::ScriptingSlotFX (ProcessorWithScriptingContent* p, Processor* m) : ModuleHandle (p, m, "Invalid Effect")
{
    addFunction ("setEffect", api<&ScriptingSlotFX::setEffect>);
    addFunction ("getCurrentEffect", api<&ScriptingSlotFX::getCurrentEffect>);
    addFunction ("clear", api<&ScriptingSlotFX::clear>);
    addFunction ("swap", api<&ScriptingSlotFX::swap>);
}

EffectSlot* ScriptingSlotFX::getSlot() const    { return dynamic_cast<EffectSlot*> (getModule()); }

juce::var ScriptingSlotFX::setEffect (const juce::String& type)
{
    auto* slot = getSlot();

    if (slot == nullptr)
        return new ScriptingEffect (getScriptProcessor(), nullptr);

    auto& controller = *getScriptProcessor()->getController();

    // Held notes go on: the slot fades from one effect to the other. A host may turn the control that chooses it on the audio thread.
    if (controller.getKillStateHandler().getCurrentThread() == KillStateHandler::TargetThread::AudioThread && ! controller.getSampleManager().isNonRealtime())
        controller.getLockFreeDispatcher().callOnMessageThread (getModule(), [type] (Dispatchable* module)
        {
            dynamic_cast<EffectSlot&> (*module).setEffect (type);
            return Dispatchable::Status::OK;
        });
    else
        slot->setEffect (type);

    return new ScriptingEffect (getScriptProcessor(), slot->getCurrentEffect());
}

juce::var ScriptingSlotFX::getCurrentEffect()
{
    auto* slot = getSlot();

    if (slot == nullptr || slot->getCurrentEffect() == nullptr)
        return static_cast<juce::ReferenceCountedObject*> (nullptr);

    return new ScriptingEffect (getScriptProcessor(), slot->getCurrentEffect());
}

void ScriptingSlotFX::clear()
{
    if (auto* slot = getSlot())
        slot->clearEffect();
    else
        reportObjectError ([] { return "Invalid Slot"; });
}

void ScriptingSlotFX::swap (const juce::var& otherSlot)
{
    auto* other = dynamic_cast<ScriptingSlotFX*> (otherSlot.getObject());

    if (getSlot() == nullptr)
        return reportObjectError ([] { return "Source Slot is invalid"; });

    if (other == nullptr)
        return reportObjectError ([] { return "Target Slot does not exist"; });

    if (other->getSlot() == nullptr)
        return reportObjectError ([] { return "Target Slot is invalid"; });

    if (other->getSlot() != getSlot())
        getSlot()->swapEffects (*other->getSlot());
}

} // namespace orva::ScriptingObjects
