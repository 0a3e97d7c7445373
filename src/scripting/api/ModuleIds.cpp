#include "scripting/api/ModuleIds.h"
#include "core/factory/FactoryType.h"
#include "core/synth/ModulatorSynth.h"
#include "core/tree/Chain.h"

namespace orva::ScriptingApi
{

static juce::StringArray getTypeIds (ModulatorSynth* synth)
{
    juce::StringArray ids;

    for (int i = 0; synth != nullptr && i < synth->getNumChildProcessors(); ++i)
        if (auto* chain = dynamic_cast<Chain*> (synth->getChildProcessor (i)))
            for (const auto& type : chain->getFactoryType()->getAllowedTypes())
                ids.addIfNotAlreadyThere (type.typeId.toString());

    ids.sort (false);
    return ids;
}

ModuleIds::ModuleIds (ModulatorSynth* owner) : ModuleIds (getTypeIds (owner)) {}

ModuleIds::ModuleIds (const juce::StringArray& sortedTypeIds) : ApiClass (sortedTypeIds.size())
{
    for (auto& id : sortedTypeIds)
        addConstant (id, id);
}

} // namespace orva::ScriptingApi
