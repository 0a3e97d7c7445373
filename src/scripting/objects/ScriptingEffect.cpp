#include "scripting/objects/ScriptingEffect.h"
#include "core/effects/EffectProcessor.h"

namespace orva::ScriptingObjects
{

ScriptingEffect::ScriptingEffect (ProcessorWithScriptingContent* p, EffectProcessor* m)
    : ModuleWithChainsHandle (p, m, "Invalid Effect")
{
    addFunction ("getId", api<&ScriptingEffect::getId>);
    addFunction ("setAttribute", api<&ScriptingEffect::setAttribute>, Runs::inOrder);
    addFunction ("setBypassed", api<&ScriptingEffect::setBypassed>, Runs::inOrder);
    addFunction ("isBypassed", api<&ScriptingEffect::isBypassed>);
    addFunction ("getAttribute", api<&ScriptingEffect::getAttribute>);
    addFunction ("getAttributeId", api<&ScriptingEffect::getAttributeId>);
    addFunction ("getCurrentLevel", api<&ScriptingEffect::getCurrentLevel>);
    addFunction ("exportState", api<&ScriptingEffect::exportState>);
    addFunction ("restoreState", api<&ScriptingEffect::restoreState>, Runs::offAudioThread);
    addFunction ("restoreScriptControls", api<&ScriptingEffect::restoreScriptControls>, Runs::offAudioThread);
    addFunction ("exportScriptControls", api<&ScriptingEffect::exportScriptControls>);
    addFunction ("getNumAttributes", api<&ScriptingEffect::getNumAttributes>);
    addFunction ("addModulator", api<&ScriptingEffect::addModulator>, Runs::offAudioThread);
    addFunction ("getModulatorChain", api<&ScriptingEffect::getModulatorChain>);
    addFunction ("addGlobalModulator", api<&ScriptingEffect::addGlobalModulator>, Runs::offAudioThread);
    addFunction ("addStaticGlobalModulator", api<&ScriptingEffect::addStaticGlobalModulator>, Runs::offAudioThread);
}

} // namespace orva::ScriptingObjects
