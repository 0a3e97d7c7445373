#include "scripting/objects/ScriptingEffect.h"
#include "core/effects/EffectProcessor.h"

namespace orva::ScriptingObjects
{

ScriptingEffect::ScriptingEffect (ProcessorWithScriptingContent* p, EffectProcessor* m)
    : ModuleWithChainsHandle (p, m, "Invalid Effect")
{
    addControlFunctions();
    addFunction ("getCurrentLevel", api<&ScriptingEffect::getCurrentLevel>);
}

} // namespace orva::ScriptingObjects
