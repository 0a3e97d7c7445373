#include "scripting/Scripting.h"
#include "core/factory/ModuleRegistry.h"
#include "core/tree/ConnectedControls.h"
#include "core/tree/ProcessorIterator.h"
#include "scripting/content/ComponentRegistry.h"
#include "scripting/content/Content.h"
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

template <class... Modules>
static void addModules()
{
    (ModuleRegistry::add (Modules::getClassType(), ModuleRegistry::make<Modules>), ...);
}

static void followModule (Processor& module, int attributeIndex)
{
    for (Processor::Iterator<ProcessorWithScriptingContent> all (getRootProcessor (module.getMainController())); auto* script = all.getNextProcessor();)
    {
        if (script->getScriptingContent() == nullptr)
            continue;

        for (auto* component : script->getScriptingContent()->getComponents())
        {
            if (component->getConnectedProcessor() != &module || component->getConnectedParameterIndex() != attributeIndex)
                continue;

            component->setValue (static_cast<double> (module.getAttribute (attributeIndex)));
            script->tellHost (*component);
        }
    }
}

void registerScripting()
{
    ConnectedControls::setFollower (followModule);
    ScriptingApi::registerComponentTypes();

    addModules<JavascriptMidiProcessor, JavascriptMasterEffect, JavascriptPolyphonicEffect, JavascriptVoiceStartModulator,
               JavascriptTimeVariantModulator, JavascriptEnvelopeModulator, JavascriptSynthesiser>();

    addModules<LegatoProcessor, CCSwapper, ReleaseTriggerScriptProcessor, CCToNoteProcessor, ChannelFilterScriptProcessor,
               ChannelSetterScriptProcessor, MuteAllScriptProcessor, Arpeggiator>();
}

} // namespace orva
