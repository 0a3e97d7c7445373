#include "scripting/dsp/DspFactory.h"
#include "scripting/dsp/core/AdditiveSynthesiser.h"
#include "scripting/dsp/core/Biquad.h"
#include "scripting/dsp/core/Delay.h"
#include "scripting/dsp/core/Fft.h"
#include "scripting/dsp/core/GlitchCreator.h"
#include "scripting/dsp/core/MoogFilter.h"
#include "scripting/dsp/core/NoiseGenerator.h"
#include "scripting/dsp/core/PeakMeter.h"
#include "scripting/dsp/core/SignalSmoother.h"
#include "scripting/dsp/core/SineGenerator.h"
#include "scripting/dsp/core/SmoothedGainer.h"
#include "scripting/dsp/core/StereoWidener.h"

namespace orva
{

template <class Module>
static std::shared_ptr<DspBaseObject> createCoreModule()    { return std::make_shared<Module>(); }

struct CoreModuleEntry
{
    const char* id;
    std::shared_ptr<DspBaseObject> (*create)();
};

static constexpr CoreModuleEntry coreModules[]
{
    { "delay",              createCoreModule<ScriptingDsp::Delay> },
    { "smoother",           createCoreModule<ScriptingDsp::SignalSmoother> },
    { "fft",                createCoreModule<ScriptingDsp::FFT> },
    { "smoothed_gainer",    createCoreModule<ScriptingDsp::SmoothedGainer> },
    { "stereo",             createCoreModule<ScriptingDsp::StereoWidener> },
    { "moog",               createCoreModule<ScriptingDsp::MoogFilter> },
    { "sine",               createCoreModule<ScriptingDsp::SineGenerator> },
    { "noise",              createCoreModule<ScriptingDsp::NoiseGenerator> },
    { "allpass",            createCoreModule<ScriptingDsp::Allpass> },
    { "ms_encoder",         createCoreModule<ScriptingDsp::MidSideEncoder> },
    { "peak_meter",         createCoreModule<ScriptingDsp::PeakMeter> },
    { "additive_synth",     createCoreModule<ScriptingDsp::AdditiveSynthesiser> },
    { "glitch_creator",     createCoreModule<ScriptingDsp::GlitchCreator> },
    { "biquad",             createCoreModule<ScriptingDsp::Biquad> }
};

std::shared_ptr<DspBaseObject> OrvaCoreDspFactory::createModuleObject (const juce::String& name)
{
    for (auto& module : coreModules)
        if (name == module.id)
            return module.create();

    return nullptr;
}

juce::StringArray OrvaCoreDspFactory::getModuleList() const
{
    juce::StringArray ids;

    for (auto& module : coreModules)
        ids.add (module.id);

    return ids;
}

} // namespace orva
