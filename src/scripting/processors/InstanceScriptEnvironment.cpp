#include "scripting/processors/InstanceScriptEnvironment.h"
#include "core/controller/CodeHandler.h"
#include "core/controller/MainController.h"
#include "core/threads/LockHelpers.h"

namespace orva
{

script::Lane InstanceScriptEnvironment::getCurrentLane() const
{
    if (controller.getKillStateHandler().getCurrentThread() == KillStateHandler::TargetThread::AudioThread)
        return script::Lane::audio;

    return LockHelpers::isLockedBySameThread (&controller, LockHelpers::Type::ScriptLock) ? script::Lane::background : script::Lane::message;
}

std::optional<juce::String> InstanceScriptEnvironment::getEmbeddedScript (const juce::String& name) const
{
    return controller.getExternalScriptFromCollection (name);
}

void InstanceScriptEnvironment::report (const juce::String& text) const
{
    controller.getCodeHandler().writeToConsole (text, CodeHandler::Error, nullptr);
}

void InstanceScriptEnvironment::warn (const juce::String& text) const
{
    controller.getCodeHandler().writeToConsole ("Warning: " + text, CodeHandler::Message, nullptr);
}

} // namespace orva
