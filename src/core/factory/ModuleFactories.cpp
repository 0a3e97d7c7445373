#include "core/factory/ModuleFactories.h"
#include <juce_gui_basics/juce_gui_basics.h>
#include "core/factory/ModuleRegistry.h"
#include "core/midi/MidiProcessorFactoryType.h"

namespace orva
{

static const FactoryType::TypeList& getVoiceStartTypes()
{
    static const FactoryType::TypeList types (std::initializer_list<FactoryType::TypeEntry> {
        { "Constant", "Constant" },
        { "Velocity", "Velocity Modulator" },
        { "KeyNumber", "Notenumber Modulator" },
        { "Random", "Random Modulator" },
        { "GlobalVoiceStartModulator", "Global Voice Start Modulator" },
        { "GlobalStaticTimeVariantModulator", "Global Static Time Variant Modulator" },
        { "ArrayModulator", "Array Modulator" },
        { "ScriptVoiceStartModulator", "Script Voice Start Modulator" },
    });

    return types;
}

static const FactoryType::TypeList& getTimeVariantTypes()
{
    static const FactoryType::TypeList types (std::initializer_list<FactoryType::TypeEntry> {
        { "LFO", "LFO Modulator" },
        { "MidiController", "Midi Controller" },
        { "PitchWheel", "Pitch Wheel Modulator" },
        { "MacroModulator", "Macro Control Modulator" },
        { "AudioFileEnvelope", "Audio File Envelope" },
        { "GlobalTimeVariantModulator", "Global Time Variant Modulator" },
        { "CCDucker", "CC Ducker" },
        { "ScriptTimeVariantModulator", "Script Time Variant Modulator" },
    });

    return types;
}

static const FactoryType::TypeList& getEnvelopeTypes()
{
    static const FactoryType::TypeList types (std::initializer_list<FactoryType::TypeEntry> {
        { "SimpleEnvelope", "Simple Envelope" },
        { "AHDSR", "AHDSR Envelope" },
        { "TableEnvelope", "Table Envelope" },
        { "CCEnvelope", "Midi CC Attack Envelope" },
        { "ScriptEnvelopeModulator", "Script Envelope Modulator" },
        { "MPEModulator", "MPE Modulator" },
    });

    return types;
}

static const FactoryType::TypeList& getEffectTypes()
{
    static const FactoryType::TypeList types (std::initializer_list<FactoryType::TypeEntry> {
        { "PolyphonicFilter", "Filter" },
        { "HarmonicFilter", "Harmonic Filter" },
        { "HarmonicFilterMono", "Harmonic Filter Monophonic" },
        { "CurveEq", "Parametriq EQ" },
        { "StereoFX", "Stereo FX" },
        { "SimpleReverb", "Simple Reverb" },
        { "SimpleGain", "Simple Gain" },
        { "Convolution", "Convolution Reverb" },
        { "Delay", "Delay" },
        { "Limiter", "Limiter" },
        { "Degrade", "Degrade" },
        { "Chorus", "Chorus" },
        { "PhaseFX", "Phase FX" },
        { "GainCollector", "Gain Collector" },
        { "RouteFX", "Routing Matrix" },
        { "Saturator", "Saturator" },
        { "AudioProcessorWrapper", "Plugin Wrapper" },
        { "ScriptFX", "Script FX" },
        { "PolyScriptFX", "Polyphonic Script FX" },
        { "SlotFX", "Effect Slot" },
        { "EmptyFX", "Empty" },
        { "Dynamics", "Dynamics" },
        { "Analyser", "Analyser" },
        { "ShapeFX", "Shape FX" },
        { "PolyshapeFX", "Polyshape FX" },
        { "MidiMetronome", "MidiMetronome" },
    });

    return types;
}

static const FactoryType::TypeList& getSynthTypes()
{
    static const FactoryType::TypeList types (std::initializer_list<FactoryType::TypeEntry> {
        { "StreamingSampler", "Sampler" },
        { "SineSynth", "Sine Wave Generator" },
        { "SynthChain", "Container" },
        { "GlobalModulatorContainer", "Global Modulator Container" },
        { "WaveSynth", "Waveform Generator" },
        { "Noise", "Noise Generator" },
        { "WavetableSynth", "Wavetable Synthesiser" },
        { "AudioLooper", "Audio Loop Player" },
        { "SynthGroup", "Syntesizer Group" },
        { "ScriptSynth", "Scriptnode Syntesiser" },
        { "MacroModulationSource", "Macro Modulation Source" },
    });

    return types;
}

juce::String getNameOfType (const juce::Identifier& type)
{
    for (const auto* types : { &getSynthTypes(), &getVoiceStartTypes(), &getTimeVariantTypes(), &getEnvelopeTypes(), &getEffectTypes(), &MidiProcessorFactoryType (nullptr).getAllTypes() })
        for (const auto& entry : *types)
            if (entry.typeId == type)
                return entry.displayName;

    return type.toString();
}

//==============================================================================
RegistryFactoryType::RegistryFactoryType (const TypeList& types, int voices, Modulation::Mode m, Processor* ownerOfChain)
    : FactoryType (ownerOfChain), typeList (types), numVoices (voices), mode (m)
{
}

std::unique_ptr<Processor> RegistryFactoryType::createProcessor (int typeIndex, const juce::String& id) const
{
    if (owner == nullptr || ! juce::isPositiveAndBelow (typeIndex, typeList.size()))
        return nullptr;

    return ModuleRegistry::create (typeList.getReference (typeIndex).typeId, { owner->getMainController(), id, numVoices, mode });
}

VoiceStartModulatorFactoryType::VoiceStartModulatorFactoryType (int voices, Modulation::Mode m, Processor* ownerOfChain)
    : RegistryFactoryType (getVoiceStartTypes(), voices, m, ownerOfChain)
{
}

TimeVariantModulatorFactoryType::TimeVariantModulatorFactoryType (Modulation::Mode m, Processor* ownerOfChain)
    : RegistryFactoryType (getTimeVariantTypes(), 1, m, ownerOfChain)
{
}

EnvelopeModulatorFactoryType::EnvelopeModulatorFactoryType (int voices, Modulation::Mode m, Processor* ownerOfChain)
    : RegistryFactoryType (getEnvelopeTypes(), voices, m, ownerOfChain)
{
}

EffectProcessorChainFactoryType::EffectProcessorChainFactoryType (int voices, Processor* ownerOfChain)
    : RegistryFactoryType (getEffectTypes(), voices, Modulation::GainMode, ownerOfChain)
{
}

ModulatorSynthChainFactoryType::ModulatorSynthChainFactoryType (int voices, Processor* ownerOfChain)
    : RegistryFactoryType (getSynthTypes(), voices, Modulation::GainMode, ownerOfChain)
{
}

//==============================================================================
ModulatorChainFactoryType::ModulatorChainFactoryType (int voices, Modulation::Mode m, Processor* ownerOfChain)
    : FactoryType (ownerOfChain)
{
    groups[0] = { "VoiceStart", std::make_unique<VoiceStartModulatorFactoryType> (voices, m, ownerOfChain) };
    groups[1] = { "TimeVariant", std::make_unique<TimeVariantModulatorFactoryType> (m, ownerOfChain) };
    groups[2] = { "Envelopes", std::make_unique<EnvelopeModulatorFactoryType> (voices, m, ownerOfChain) };

    for (const auto& group : groups)
        typeList.addArray (group.factory->getAllTypes());
}

std::unique_ptr<Processor> ModulatorChainFactoryType::createProcessor (int typeIndex, const juce::String& id) const
{
    for (const auto& group : groups)
    {
        const auto numTypes = group.factory->getAllTypes().size();

        if (typeIndex < numTypes)
            return group.factory->createProcessor (typeIndex, id);

        typeIndex -= numTypes;
    }

    return nullptr;
}

int ModulatorChainFactoryType::fillTypeMenu (juce::PopupMenu& menu, int firstItemId) const
{
    for (const auto& group : groups)
    {
        juce::PopupMenu subMenu;
        firstItemId = group.factory->fillTypeMenu (subMenu, firstItemId);
        menu.addSubMenu (group.menuName, subMenu);
    }

    return firstItemId;
}

void ModulatorChainFactoryType::setConstrainer (Constrainer* newConstrainer)
{
    FactoryType::setConstrainer (newConstrainer);

    for (const auto& group : groups)
        group.factory->setConstrainer (newConstrainer);
}

} // namespace orva
