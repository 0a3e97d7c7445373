#include "scripting/Scripting.h"
#include "core/factory/ModuleRegistry.h"
#include "scripting/content/ComponentRegistry.h"
#include "scripting/hardcoded/Arpeggiator.h"
#include "scripting/hardcoded/CCSwapper.h"
#include "scripting/hardcoded/CCToNoteProcessor.h"
#include "scripting/hardcoded/ChannelFilterScriptProcessor.h"
#include "scripting/hardcoded/ChannelSetterScriptProcessor.h"
#include "scripting/hardcoded/LegatoProcessor.h"
#include "scripting/hardcoded/MuteAllScriptProcessor.h"
#include "scripting/hardcoded/ReleaseTriggerScriptProcessor.h"
#include "scripting/processors/JavascriptEnvelopeModulator.h"
#include "scripting/processors/JavascriptMasterEffect.h"
#include "scripting/processors/JavascriptMidiProcessor.h"
#include "scripting/processors/JavascriptPolyphonicEffect.h"
#include "scripting/processors/JavascriptSynthesiser.h"
#include "scripting/processors/JavascriptTimeVariantModulator.h"
#include "scripting/processors/JavascriptVoiceStartModulator.h"

namespace orva
{

/** For modules that are made of some of the arguments: (controller, id), then the number of voices and the mode where they have any. */
template <class Module>
static std::unique_ptr<Processor> createModule (const ModuleArguments& a)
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

template <class... Modules>
static void addModules()
{
    (ModuleRegistry::add (Modules::getClassType(), createModule<Modules>), ...);
}

void registerScripting()
{
    ScriptingApi::registerComponentTypes();

    addModules<JavascriptMidiProcessor, JavascriptMasterEffect, JavascriptPolyphonicEffect, JavascriptVoiceStartModulator,
               JavascriptTimeVariantModulator, JavascriptEnvelopeModulator, JavascriptSynthesiser>();

    addModules<LegatoProcessor, CCSwapper, ReleaseTriggerScriptProcessor, CCToNoteProcessor, ChannelFilterScriptProcessor,
               ChannelSetterScriptProcessor, MuteAllScriptProcessor, Arpeggiator>();
}

} // namespace orva
