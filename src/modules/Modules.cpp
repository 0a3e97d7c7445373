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

void registerModules()
{
    ModuleRegistry::add ("SynthChain", ModuleRegistry::make<ModulatorSynthChain>);
    ModuleRegistry::add ("SineSynth", ModuleRegistry::make<SineSynth>);
    ModuleRegistry::add ("GlobalModulatorContainer", ModuleRegistry::make<GlobalModulatorContainer>);
    ModuleRegistry::add ("WaveSynth", ModuleRegistry::make<WaveSynth>);
    ModuleRegistry::add ("Noise", ModuleRegistry::make<NoiseSynth>);
    ModuleRegistry::add ("WavetableSynth", ModuleRegistry::make<WavetableSynth>);
    ModuleRegistry::add ("AudioLooper", ModuleRegistry::make<AudioLooper>);
    ModuleRegistry::add ("SynthGroup", ModuleRegistry::make<ModulatorSynthGroup>);
    ModuleRegistry::add ("MacroModulationSource", ModuleRegistry::make<MacroModulationSource>);

    ModuleRegistry::add ("Transposer", ModuleRegistry::make<Transposer>);
    ModuleRegistry::add ("MidiPlayer", ModuleRegistry::make<MidiPlayer>);

    ModuleRegistry::add ("Constant", ModuleRegistry::make<ConstantModulator>);
    ModuleRegistry::add ("Velocity", ModuleRegistry::make<VelocityModulator>);
    ModuleRegistry::add ("KeyNumber", ModuleRegistry::make<KeyModulator>);
    ModuleRegistry::add ("Random", ModuleRegistry::make<RandomModulator>);
    ModuleRegistry::add ("ArrayModulator", ModuleRegistry::make<ArrayModulator>);
    ModuleRegistry::add ("GlobalVoiceStartModulator", ModuleRegistry::make<GlobalVoiceStartModulator>);
    ModuleRegistry::add ("GlobalStaticTimeVariantModulator", ModuleRegistry::make<GlobalStaticTimeVariantModulator>);
    ModuleRegistry::add ("GlobalTimeVariantModulator", ModuleRegistry::make<GlobalTimeVariantModulator>);
    ModuleRegistry::add ("LFO", ModuleRegistry::make<LfoModulator>);
    ModuleRegistry::add ("MidiController", ModuleRegistry::make<ControlModulator>);
    ModuleRegistry::add ("PitchWheel", ModuleRegistry::make<PitchwheelModulator>);
    ModuleRegistry::add ("CCDucker", ModuleRegistry::make<CCDucker>);
    ModuleRegistry::add ("MacroModulator", ModuleRegistry::make<MacroModulator>);
    ModuleRegistry::add ("AudioFileEnvelope", ModuleRegistry::make<AudioFileEnvelope>);
    ModuleRegistry::add ("SimpleEnvelope", ModuleRegistry::make<SimpleEnvelope>);
    ModuleRegistry::add ("AHDSR", ModuleRegistry::make<AhdsrEnvelope>);
    ModuleRegistry::add ("TableEnvelope", ModuleRegistry::make<TableEnvelope>);
    ModuleRegistry::add ("CCEnvelope", ModuleRegistry::make<CCEnvelope>);
    ModuleRegistry::add ("MPEModulator", ModuleRegistry::make<MPEModulator>);

    ModuleRegistry::add ("PolyphonicFilter", ModuleRegistry::make<PolyFilterEffect>);
    ModuleRegistry::add ("CurveEq", ModuleRegistry::make<CurveEq>);
    ModuleRegistry::add ("MidiMetronome", ModuleRegistry::make<MidiMetronome>);
    ModuleRegistry::add ("SimpleReverb", ModuleRegistry::make<SimpleReverbEffect>);
    ModuleRegistry::add ("SimpleGain", ModuleRegistry::make<GainEffect>);
    ModuleRegistry::add ("RouteFX", ModuleRegistry::make<RouteEffect>);
    ModuleRegistry::add ("Saturator", ModuleRegistry::make<SaturatorEffect>);
    ModuleRegistry::add ("Analyser", ModuleRegistry::make<AnalyserEffect>);
    ModuleRegistry::add ("Chorus", ModuleRegistry::make<ChorusEffect>);
    ModuleRegistry::add ("PhaseFX", ModuleRegistry::make<PhaseFX>);
    ModuleRegistry::add ("Delay", ModuleRegistry::make<DelayEffect>);
    ModuleRegistry::add ("Dynamics", ModuleRegistry::make<DynamicsEffect>);
    ModuleRegistry::add ("Limiter", ModuleRegistry::make<MdaLimiterEffect>);
    ModuleRegistry::add ("Degrade", ModuleRegistry::make<MdaDegradeEffect>);
    ModuleRegistry::add ("GainCollector", ModuleRegistry::make<GainCollector>);
    ModuleRegistry::add ("AudioProcessorWrapper", ModuleRegistry::make<AudioProcessorWrapper>);
    ModuleRegistry::add ("SlotFX", ModuleRegistry::make<SlotFX>);
    ModuleRegistry::add ("EmptyFX", ModuleRegistry::make<EmptyFX>);
    ModuleRegistry::add ("Convolution", ModuleRegistry::make<ConvolutionEffect>);
    ModuleRegistry::add ("StereoFX", ModuleRegistry::make<StereoEffect>);
    ModuleRegistry::add ("HarmonicFilter", ModuleRegistry::make<HarmonicFilter>);
    ModuleRegistry::add ("HarmonicFilterMono", ModuleRegistry::make<HarmonicMonophonicFilter>);
    ModuleRegistry::add ("ShapeFX", ModuleRegistry::make<ShapeFX>);
    ModuleRegistry::add ("PolyshapeFX", ModuleRegistry::make<PolyshapeFX>);
}

} // namespace orva
