#include "scripting/processors/InstanceScriptEnvironment.h"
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

juce::String InstanceScriptEnvironment::getEmbeddedScript (const juce::String& name) const
{
    return controller.getExternalScriptFromCollection (name);
}

} // namespace orva
