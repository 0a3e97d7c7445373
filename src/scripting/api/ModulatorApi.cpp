#include "scripting/api/ModulatorApi.h"
#include "core/modulation/Modulator.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ScriptingApi
{

ModulatorApi::ModulatorApi (ProcessorWithScriptingContent* p) : ScriptingObject (p, p->asProcessor()), ApiClass (0)
{
    addFunction ("setIntensity", api<&ModulatorApi::setIntensity>);
    addFunction ("setBypassed", api<&ModulatorApi::setBypassed>);
}

void ModulatorApi::setIntensity (float newIntensity)
{
    if (auto* modulation = dynamic_cast<Modulation*> (getScriptProcessor()->asProcessor()); modulation != nullptr && std::isfinite (newIntensity))
        modulation->setIntensity (newIntensity);
}

void ModulatorApi::setBypassed (bool shouldBeBypassed)
{
    getScriptProcessor()->asProcessor()->setBypassed (shouldBeBypassed, juce::dontSendNotification);
}

} // namespace orva::ScriptingApi
