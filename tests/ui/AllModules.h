#pragma once

#include "AllModulesData.h"
#include "sampler/Sampler.h"
#include "tests/scripting/EmbeddedInstrument.h"
#include "tests/ui/wrappers/ScriptedInterface.h"

namespace orva::test
{

/** Makes the instance the test instrument "All Modules", ready to play and to be shown. Its parts include those of samplers. */
inline ModulatorSynthChain& loadAllModules (HeadlessInstance& instance)
{
    instance.setExternalScripts (expandScripts (allmodules::externalFiles));
    registerModules();
    registerSampler();
    registerScripting();
    registerWidgets();

    const auto preset = expandPreset (allmodules::preset);
    auto& root = instance.setRoot (std::make_unique<ModulatorSynthChain> (&instance, preset["ID"].toString(), 64));
    root.restoreFromValueTree (preset);
    instance.prepareForPlayback (48000.0, 512);
    return root;
}

} // namespace orva::test
