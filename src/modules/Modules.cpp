#include "modules/Modules.h"
#include "core/factory/ModuleRegistry.h"
#include "core/synth/ModulatorSynthChain.h"
#include "modules/effects/AnalyserEffect.h"
#include "modules/effects/AudioProcessorWrapper.h"
#include "modules/effects/ChorusEffect.h"
#include "modules/effects/ConvolutionEffect.h"
#include "modules/effects/CurveEq.h"
#include "modules/effects/DelayEffect.h"
#include "modules/effects/DynamicsEffect.h"
#include "modules/effects/GainCollector.h"
#include "modules/effects/GainEffect.h"
#include "modules/effects/HarmonicFilter.h"
#include "modules/effects/MdaDegradeEffect.h"
#include "modules/effects/MdaLimiterEffect.h"
#include "modules/effects/MidiMetronome.h"
#include "modules/effects/PhaseFX.h"
#include "modules/effects/PolyFilterEffect.h"
#include "modules/effects/PolyshapeFX.h"
#include "modules/effects/RouteEffect.h"
#include "modules/effects/SaturatorEffect.h"
#include "modules/effects/ShapeFX.h"
#include "modules/effects/SimpleReverbEffect.h"
#include "modules/effects/SlotFX.h"
#include "modules/effects/StereoEffect.h"
#include "modules/midi/MidiPlayer.h"
#include "modules/midi/Transposer.h"
#include "modules/modulators/AhdsrEnvelope.h"
#include "modules/modulators/ArrayModulator.h"
#include "modules/modulators/AudioFileEnvelope.h"
#include "modules/modulators/CCDucker.h"
#include "modules/modulators/CCEnvelope.h"
#include "modules/modulators/ConstantModulator.h"
#include "modules/modulators/ControlModulator.h"
#include "modules/modulators/GlobalModulators.h"
#include "modules/modulators/KeyModulator.h"
#include "modules/modulators/LfoModulator.h"
#include "modules/modulators/MPEModulator.h"
#include "modules/modulators/MacroModulator.h"
#include "modules/modulators/PitchwheelModulator.h"
#include "modules/modulators/RandomModulator.h"
#include "modules/modulators/SimpleEnvelope.h"
#include "modules/modulators/TableEnvelope.h"
#include "modules/modulators/VelocityModulator.h"
#include "modules/synths/AudioLooper.h"
#include "modules/synths/GlobalModulatorContainer.h"
#include "modules/synths/MacroModulationSource.h"
#include "modules/synths/ModulatorSynthGroup.h"
#include "modules/synths/NoiseSynth.h"
#include "modules/synths/SineSynth.h"
#include "modules/synths/WaveSynth.h"
#include "modules/synths/WavetableSynth.h"

namespace orva
{

/** Modules with voices take their number, and modulators a mode. (A mode would also pass for a number, so that comes first.) */
template <class Module>
static std::unique_ptr<Processor> create (const ModuleArguments& a)
{
    if constexpr (std::is_constructible_v<Module, MainController*, juce::String, int, Modulation::Mode>)
        return std::make_unique<Module> (a.controller, a.id, a.numVoices, a.mode);
    else if constexpr (std::is_constructible_v<Module, MainController*, juce::String, int>)
        return std::make_unique<Module> (a.controller, a.id, a.numVoices);
    else if constexpr (std::is_constructible_v<Module, MainController*, juce::String, Modulation::Mode>)
        return std::make_unique<Module> (a.controller, a.id, a.mode);
    else
        return std::make_unique<Module> (a.controller, a.id);
}

void registerModules()
{
    ModuleRegistry::add ("SynthChain", create<ModulatorSynthChain>);
    ModuleRegistry::add ("SineSynth", create<SineSynth>);
    ModuleRegistry::add ("GlobalModulatorContainer", create<GlobalModulatorContainer>);
    ModuleRegistry::add ("WaveSynth", create<WaveSynth>);
    ModuleRegistry::add ("Noise", create<NoiseSynth>);
    ModuleRegistry::add ("WavetableSynth", create<WavetableSynth>);
    ModuleRegistry::add ("AudioLooper", create<AudioLooper>);
    ModuleRegistry::add ("SynthGroup", create<ModulatorSynthGroup>);
    ModuleRegistry::add ("MacroModulationSource", create<MacroModulationSource>);

    ModuleRegistry::add ("Transposer", create<Transposer>);
    ModuleRegistry::add ("MidiPlayer", create<MidiPlayer>);

    ModuleRegistry::add ("Constant", create<ConstantModulator>);
    ModuleRegistry::add ("Velocity", create<VelocityModulator>);
    ModuleRegistry::add ("KeyNumber", create<KeyModulator>);
    ModuleRegistry::add ("Random", create<RandomModulator>);
    ModuleRegistry::add ("ArrayModulator", create<ArrayModulator>);
    ModuleRegistry::add ("GlobalVoiceStartModulator", create<GlobalVoiceStartModulator>);
    ModuleRegistry::add ("GlobalStaticTimeVariantModulator", create<GlobalStaticTimeVariantModulator>);
    ModuleRegistry::add ("GlobalTimeVariantModulator", create<GlobalTimeVariantModulator>);
    ModuleRegistry::add ("LFO", create<LfoModulator>);
    ModuleRegistry::add ("MidiController", create<ControlModulator>);
    ModuleRegistry::add ("PitchWheel", create<PitchwheelModulator>);
    ModuleRegistry::add ("CCDucker", create<CCDucker>);
    ModuleRegistry::add ("MacroModulator", create<MacroModulator>);
    ModuleRegistry::add ("AudioFileEnvelope", create<AudioFileEnvelope>);
    ModuleRegistry::add ("SimpleEnvelope", create<SimpleEnvelope>);
    ModuleRegistry::add ("AHDSR", create<AhdsrEnvelope>);
    ModuleRegistry::add ("TableEnvelope", create<TableEnvelope>);
    ModuleRegistry::add ("CCEnvelope", create<CCEnvelope>);
    ModuleRegistry::add ("MPEModulator", create<MPEModulator>);

    ModuleRegistry::add ("PolyphonicFilter", create<PolyFilterEffect>);
    ModuleRegistry::add ("CurveEq", create<CurveEq>);
    ModuleRegistry::add ("MidiMetronome", create<MidiMetronome>);
    ModuleRegistry::add ("SimpleReverb", create<SimpleReverbEffect>);
    ModuleRegistry::add ("SimpleGain", create<GainEffect>);
    ModuleRegistry::add ("RouteFX", create<RouteEffect>);
    ModuleRegistry::add ("Saturator", create<SaturatorEffect>);
    ModuleRegistry::add ("Analyser", create<AnalyserEffect>);
    ModuleRegistry::add ("Chorus", create<ChorusEffect>);
    ModuleRegistry::add ("PhaseFX", create<PhaseFX>);
    ModuleRegistry::add ("Delay", create<DelayEffect>);
    ModuleRegistry::add ("Dynamics", create<DynamicsEffect>);
    ModuleRegistry::add ("Limiter", create<MdaLimiterEffect>);
    ModuleRegistry::add ("Degrade", create<MdaDegradeEffect>);
    ModuleRegistry::add ("GainCollector", create<GainCollector>);
    ModuleRegistry::add ("AudioProcessorWrapper", create<AudioProcessorWrapper>);
    ModuleRegistry::add ("SlotFX", create<SlotFX>);
    ModuleRegistry::add ("EmptyFX", create<EmptyFX>);
    ModuleRegistry::add ("Convolution", create<ConvolutionEffect>);
    ModuleRegistry::add ("StereoFX", create<StereoEffect>);
    ModuleRegistry::add ("HarmonicFilter", create<HarmonicFilter>);
    ModuleRegistry::add ("HarmonicFilterMono", create<HarmonicMonophonicFilter>);
    ModuleRegistry::add ("ShapeFX", create<ShapeFX>);
    ModuleRegistry::add ("PolyshapeFX", create<PolyshapeFX>);
}

} // namespace orva
