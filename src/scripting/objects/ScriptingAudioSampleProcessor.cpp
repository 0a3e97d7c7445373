#include "scripting/objects/ScriptingAudioSampleProcessor.h"
#include "core/controller/MainController.h"
#include "core/data/AudioSampleProcessor.h"
#include "core/presets/UserPresetHandler.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ScriptingObjects
{

ScriptingAudioSampleProcessor::ScriptingAudioSampleProcessor (ProcessorWithScriptingContent* p, Processor* m) : ModuleHandle (p, m, "Invalid Processor")
{
    if (changes != nullptr)
        changes->findData();

    addFunction ("setAttribute", api<&ScriptingAudioSampleProcessor::setAttribute>, Runs::inOrder);
    addFunction ("getAttribute", api<&ScriptingAudioSampleProcessor::getAttribute>);
    addFunction ("getAttributeId", api<&ScriptingAudioSampleProcessor::getAttributeId>);
    addFunction ("getNumAttributes", api<&ScriptingAudioSampleProcessor::getNumAttributes>);
    addFunction ("setBypassed", api<&ScriptingAudioSampleProcessor::setBypassed>, Runs::inOrder);
    addFunction ("isBypassed", api<&ScriptingAudioSampleProcessor::isBypassed>);
    addFunction ("getSampleLength", api<&ScriptingAudioSampleProcessor::getSampleLength>);
    addFunction ("setSampleRange", api<&ScriptingAudioSampleProcessor::setSampleRange>, Runs::inOrder);
    addFunction ("setFile", api<&ScriptingAudioSampleProcessor::setFile>, Runs::offAudioThread);
}

template <typename Change>
void ScriptingAudioSampleProcessor::changePlayer (Change&& change)
{
    if (checkValidObject() && ! getScriptProcessor()->getController()->getUserPresetHandler().getInstrumentState().isOpeningStateOf (*getModule()))
        changes->change ([&] (Processor& module) { change (dynamic_cast<AudioSampleProcessor&> (module)); });
}

int ScriptingAudioSampleProcessor::getSampleLength() const
{
    const auto* player = checkValidObject() ? dynamic_cast<const AudioSampleProcessor*> (getModule()) : nullptr;
    return player != nullptr ? player->getSampleLength() : 0;
}

void ScriptingAudioSampleProcessor::setSampleRange (int start, int end)
{
    changePlayer ([=] (auto& player) { player.setRange ({ start, juce::jmax (start, end) }); });
}

void ScriptingAudioSampleProcessor::setFile (const juce::String& reference)
{
    changePlayer ([&] (auto& player) { player.setLoadedFile (reference); });
}

} // namespace orva::ScriptingObjects
