#include "core/factory/Constrainers.h"
#include "core/factory/ModuleFactories.h"
#include "core/modulation/ModulatorChain.h"

namespace orva
{

using TypeEntry = FactoryType::TypeEntry;

bool ForbiddenTypesConstrainer::allowsType (const juce::Identifier& typeId) const
{
    return std::none_of (forbiddenTypes.begin(), forbiddenTypes.end(), [&] (const auto& type) { return type.typeId == typeId; });
}

SynthGroupConstrainer::SynthGroupConstrainer()
{
    forbiddenTypes.addArray ({ TypeEntry { "SynthChain", "Container" }, TypeEntry { "GlobalModulatorContainer", "Global Modulator Container" }, TypeEntry { "SynthGroup", "Syntesizer Group" } });
}

NoMidiInputConstrainer::NoMidiInputConstrainer()
{
    forbiddenTypes.addArray ({ TypeEntry { "HarmonicFilter", "Harmonic Filter" }, { "HarmonicFilterMono", "Harmonic Filter Monophonic" }, TypeEntry { "StereoFX", "Stereo FX" }, TypeEntry { "PolyshapeFX", "Polyshape FX" } });
    forbiddenTypes.addArray (EnvelopeModulatorFactoryType (1, Modulation::GainMode, nullptr).getAllTypes());
    forbiddenTypes.addArray (VoiceStartModulatorFactoryType (1, Modulation::GainMode, nullptr).getAllTypes());
}

bool NoGlobalEnvelopeConstrainer::allowsType (const juce::Identifier& typeId) const
{
    return ! typeId.toString().startsWith ("GlobalEnvelope");
}

void passConstrainerOn (Processor& module, FactoryType::Constrainer* constrainer)
{
    if (constrainer == nullptr)
        return;

    for (int i = 0; i < module.getNumChildProcessors(); ++i)
    {
        auto* child = module.getChildProcessor (i);

        if (auto* chain = dynamic_cast<ModulatorChain*> (child))
            chain->getFactoryType()->setConstrainer (constrainer);

        passConstrainerOn (*child, constrainer);
    }
}

} // namespace orva
