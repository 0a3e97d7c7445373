#include "scripting/objects/ScriptingModulator.h"
#include "core/data/LookupTableProcessor.h"
#include "core/modulation/ModulatorChain.h"
#include "scripting/objects/ScriptingTableProcessor.h"

namespace orva::ScriptingObjects
{

static constexpr auto semitonesPerOctave = 12.0f;

ScriptingModulator::ScriptingModulator (ProcessorWithScriptingContent* p, Modulator* m)
    : ModuleWithChainsHandle (p, m, "Invalid Modulator"), modulation (dynamic_cast<Modulation*> (m))
{
    addControlFunctions();
    addFunction ("setIntensity", api<&ScriptingModulator::setIntensity>, Runs::inOrder);
    addFunction ("getIntensity", api<&ScriptingModulator::getIntensity>);
    addFunction ("getCurrentLevel", api<&ScriptingModulator::getCurrentLevel>);
    addFunction ("asTableProcessor", api<&ScriptingModulator::asTableProcessor>);
}

juce::var ScriptingModulator::asTableProcessor() const
{
    if (objectExists() && dynamic_cast<const LookupTableProcessor*> (getModule()) == nullptr)
    {
        reportObjectError ([this] { return getModule()->getId() + " has no table"; });
        return {};
    }

    return new ScriptingTableProcessor (getScriptProcessor(), getModule());
}

void ScriptingModulator::setIntensity (float newValue)
{
    if (! objectExists() || ! std::isfinite (newValue))
        return;

    if (dynamic_cast<const ModulatorChain*> (getModule()) != nullptr)
        reportObjectError ([this] { return getModule()->getId() + " holds modulators, which have an intensity each"; });

    const auto isPitch = modulation->getMode() == Modulation::PitchMode;
    const auto minimum = modulation->getMode() == Modulation::GainMode ? 0.0f : -1.0f;
    script::checkRange (newValue, isPitch ? -12 : static_cast<int> (minimum), isPitch ? 12 : 1);
    ApiHelpers::setModuleValue (*getModule(), Processor::Intensity, juce::jlimit (minimum, 1.0f, isPitch ? newValue / semitonesPerOctave : newValue));
}

float ScriptingModulator::getIntensity() const
{
    if (! objectExists())
        return 0.0f;

    return modulation->getIntensity() * (modulation->getMode() == Modulation::PitchMode ? semitonesPerOctave : 1.0f);
}

int ScriptingModulator::indexForKey (const juce::var& key) const
{
    if (! objectExists())
        throw juce::String ("Modulator does not exist");

    return findAttribute (key);
}

} // namespace orva::ScriptingObjects
