#include "scripting/objects/ModuleNumbers.h"
#include "core/macros/MacroControlBroadcaster.h"
#include "core/modulation/Modulation.h"
#include "sampler/ModulatorSampler.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ApiHelpers
{

static int getMacro (int index)     { return index - ModuleNumbers::FirstMacro; }
static bool isMacro (int index)     { return juce::isPositiveAndBelow (getMacro (index), MacroControlBroadcaster::numMacros); }

std::vector<int> ModuleNumbers::findAll (const Processor& module)
{
    std::vector<int> indexes { Processor::Bypass };

    if (dynamic_cast<const Modulation*> (&module) != nullptr)
        indexes.push_back (Processor::Intensity);

    if (dynamic_cast<const ModulatorSampler*> (&module) != nullptr)
        indexes.push_back (CyclesGroups);

    if (dynamic_cast<const MacroControlBroadcaster*> (&module) != nullptr)
        for (int i = 0; i < MacroControlBroadcaster::numMacros; ++i)
            indexes.push_back (FirstMacro + i);

    const auto* script = dynamic_cast<const ProcessorWithScriptingContent*> (&module);
    const auto hasControls = script != nullptr && script->asJavascriptProcessor() != nullptr;

    for (int i = 0, number = hasControls ? script->getAttributeOfControl (0) : getNumAttributes (module); i < number; ++i)
        indexes.push_back (i);

    return indexes;
}

float ModuleNumbers::get (Processor& module, int index)
{
    if (isMacro (index))
        return dynamic_cast<MacroControlBroadcaster&> (module).getMacroControlData (getMacro (index))->getCurrentValue();

    switch (index)
    {
        case Processor::Bypass:         return module.isBypassed() ? 1.0f : 0.0f;
        case Processor::Intensity:      return dynamic_cast<Modulation&> (module).getIntensity();
        case CyclesGroups:              return dynamic_cast<ModulatorSampler&> (module).isRoundRobinCycling() ? 1.0f : 0.0f;
        default:                        return module.getAttribute (index);
    }
}

void ModuleNumbers::set (Processor& module, int index, float value)
{
    if (isMacro (index))
        return dynamic_cast<MacroControlBroadcaster&> (module).setMacroControl (getMacro (index), value, juce::sendNotification);

    switch (index)
    {
        case Processor::Bypass:
            module.setBypassed (value > 0.5f, juce::sendNotification);
            break;

        case Processor::Intensity:
            if (auto* modulation = dynamic_cast<Modulation*> (&module))
                modulation->setIntensity (value);

            break;

        case CyclesGroups:
            dynamic_cast<ModulatorSampler&> (module).setUseRoundRobinCycling (value > 0.5f);
            break;

        default:
            return module.setAttribute (index, value, juce::sendNotification);
    }

    module.sendChangeMessage();
}

} // namespace orva::ApiHelpers
