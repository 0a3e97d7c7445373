#include "scripting/objects/ScriptedSettings.h"
#include "core/modulation/Modulation.h"
#include "core/tree/ScriptModule.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ApiHelpers
{

static float getSetting (const Processor& module, int index)
{
    switch (index)
    {
        case Processor::Bypass:     return module.isBypassed() ? 1.0f : 0.0f;
        case Processor::Intensity:  return dynamic_cast<const Modulation&> (module).getIntensity();
        default:                    return module.getAttribute (index);
    }
}

static void setSetting (Processor& module, int index, float value)
{
    switch (index)
    {
        case Processor::Bypass:
            module.setBypassed (value > 0.5f, juce::sendNotification);
            break;

        case Processor::Intensity:
            if (auto* modulation = dynamic_cast<Modulation*> (&module))
                modulation->setIntensity (value);

            break;

        default:
            return module.setAttribute (index, value, juce::sendNotification);
    }

    module.sendChangeMessage();
}

/** Without the controls of scripts: each compilation may give their numbers to others. */
static int countLastingAttributes (const Processor& module)
{
    const auto* script = dynamic_cast<const ProcessorWithScriptingContent*> (&module);
    return script != nullptr && script->asJavascriptProcessor() != nullptr ? script->getAttributeOfControl (0) : getNumAttributes (module);
}

ScriptedSettings::ScriptedSettings (Processor& m) : module (&m)
{
    std::vector<int> indexes { Processor::Bypass };

    if (dynamic_cast<const Modulation*> (&m) != nullptr)
        indexes.push_back (Processor::Intensity);

    for (int i = 0, number = countLastingAttributes (m); i < number; ++i)
        indexes.push_back (i);

    settings = std::vector<Setting> (indexes.size());

    for (size_t i = 0; i < indexes.size(); ++i)
    {
        settings[i].index = indexes[i];
        settings[i].before = getSetting (m, indexes[i]);
    }
}

void ScriptedSettings::set (int index, float value)
{
    auto* target = getModule();

    if (target == nullptr)
        return;

    if (index == Processor::Enabled)
        return set (Processor::Bypass, value < 0.5f ? 1.0f : 0.0f);

    setSetting (*target, index, value);

    for (auto& setting : settings)
        if (setting.index == index)
        {
            setting.byScript = getSetting (*target, index);
            setting.isSet = true;
        }
}

void ScriptedSettings::takeBack()
{
    auto* target = getModule();

    if (target == nullptr || target->isPendingDelete())
        return;

    // All are compared before any changes: one may say what others mean.
    std::vector<const Setting*> changed;

    for (const auto& setting : settings)
        if (setting.isSet && getSetting (*target, setting.index) == setting.byScript)
            changed.push_back (&setting);

    for (const auto* setting : changed)
        setSetting (*target, setting->index, setting->before);
}

} // namespace orva::ApiHelpers
