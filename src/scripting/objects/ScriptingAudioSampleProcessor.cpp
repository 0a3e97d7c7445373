#include "scripting/objects/ScriptingAudioSampleProcessor.h"
#include "core/data/AudioSampleProcessor.h"

namespace orva::ScriptingObjects
{

ScriptingAudioSampleProcessor::ScriptingAudioSampleProcessor (ProcessorWithScriptingContent* p, Processor* m) : ModuleHandle (p, m, "Invalid Processor")
{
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

AudioSampleProcessor* ScriptingAudioSampleProcessor::getPlayer() const
{
    return checkValidObject() ? dynamic_cast<AudioSampleProcessor*> (getModule()) : nullptr;
}

int ScriptingAudioSampleProcessor::getSampleLength() const
{
    const auto* player = getPlayer();
    return player != nullptr ? player->getSampleLength() : 0;
}

void ScriptingAudioSampleProcessor::setSampleRange (int start, int end)
{
    if (auto* player = getPlayer())
        player->setRange ({ start, juce::jmax (start, end) });
}

void ScriptingAudioSampleProcessor::setFile (const juce::String& reference)
{
    if (auto* player = getPlayer())
        player->setLoadedFile (reference);
}

} // namespace orva::ScriptingObjects
