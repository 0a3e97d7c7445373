#include "scripting/objects/ScriptingSlotFX.h"
#include "core/effects/EffectProcessor.h"
#include "core/effects/EffectSlot.h"
#include "scripting/objects/ScriptingEffect.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ScriptingObjects
{

ScriptingSlotFX::ScriptingSlotFX (ProcessorWithScriptingContent* p, Processor* m) : ModuleHandle (p, m, "Invalid Effect")
{
    addFunction ("setEffect", api<&ScriptingSlotFX::setEffect>, Runs::offAudioThread);
    addFunction ("getCurrentEffect", api<&ScriptingSlotFX::getCurrentEffect>);
    addFunction ("clear", api<&ScriptingSlotFX::clear>, Runs::offAudioThread);
    addFunction ("swap", api<&ScriptingSlotFX::swap>, Runs::offAudioThread);
}

EffectSlot* ScriptingSlotFX::getSlot() const            { return dynamic_cast<EffectSlot*> (getModule()); }
EffectSlot* ScriptingSlotFX::getSlotToChange() const    { return getSlot() != nullptr && ! ApiHelpers::isOpeningStateOf (*getModule()) ? getSlot() : nullptr; }

juce::var ScriptingSlotFX::createHandleOfEffect() const
{
    auto* slot = getSlot();
    return new ScriptingEffect (getScriptProcessor(), slot != nullptr ? slot->getCurrentEffect() : nullptr);
}

juce::var ScriptingSlotFX::setEffect (const juce::String& type)
{
    if (auto* slot = getSlotToChange(); slot != nullptr && ! slot->setEffect (type) && type.isNotEmpty())
        reportObjectError ([&] { return "There is no effect " + type.quoted() + " for this slot"; });

    return createHandleOfEffect();
}

juce::var ScriptingSlotFX::getCurrentEffect()
{
    return getSlot() != nullptr ? createHandleOfEffect() : static_cast<juce::ReferenceCountedObject*> (nullptr);
}

void ScriptingSlotFX::clear()
{
    if (auto* slot = getSlotToChange())
        slot->clearEffect();
}

void ScriptingSlotFX::swap (const juce::var& otherSlot)
{
    auto* other = dynamic_cast<ScriptingSlotFX*> (otherSlot.getObject());

    if (other == nullptr)
        return reportObjectError ([] { return "Target Slot does not exist"; });

    auto* slot = getSlotToChange();
    auto* otherOne = other->getSlotToChange();

    if (slot != nullptr && otherOne != nullptr && slot != otherOne)
        slot->swapEffects (*otherOne);
}

} // namespace orva::ScriptingObjects
