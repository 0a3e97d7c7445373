#include "scripting/objects/ScriptingEffect.h"
#include "core/effects/EffectProcessor.h"

namespace orva::ScriptingObjects
{

ScriptingEffect::ScriptingEffect (ProcessorWithScriptingContent* p, EffectProcessor* m)
    : ModuleWithChainsHandle (p, m, "Invalid Effect")
{
    addFunction ("getId", api<&ScriptingEffect::getId>);
    addFunction ("setAttribute", api<&ScriptingEffect::setAttribute>);
    addFunction ("setBypassed", api<&ScriptingEffect::setBypassed>);
    addFunction ("isBypassed", api<&ScriptingEffect::isBypassed>);
    addFunction ("getAttribute", api<&ScriptingEffect::getAttribute>);
    addFunction ("getAttributeId", api<&ScriptingEffect::getAttributeId>);
    addFunction ("getCurrentLevel", api<&ScriptingEffect::getCurrentLevel>);
    addFunction ("exportState", api<&ScriptingEffect::exportState>);
    addFunction ("restoreState", api<&ScriptingEffect::restoreState>);
    addFunction ("restoreScriptControls", api<&ScriptingEffect::restoreScriptControls>);
    addFunction ("exportScriptControls", api<&ScriptingEffect::exportScriptControls>);
    addFunction ("getNumAttributes", api<&ScriptingEffect::getNumAttributes>);
    addFunction ("addModulator", api<&ScriptingEffect::addModulator>);
    addFunction ("getModulatorChain", api<&ScriptingEffect::getModulatorChain>);
    addFunction ("addGlobalModulator", api<&ScriptingEffect::addGlobalModulator>);
    addFunction ("addStaticGlobalModulator", api<&ScriptingEffect::addStaticGlobalModulator>);
}

} // namespace orva::ScriptingObjects
