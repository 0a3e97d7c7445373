#include "scripting/processors/InstanceScriptEnvironment.h"
#include "base/debug/ScriptComplaint.h"
#include "core/controller/CodeHandler.h"
#include "core/controller/MainController.h"
#include "core/threads/JavascriptThreadPool.h"
#include "core/threads/LockHelpers.h"

namespace orva
{

script::Lane InstanceScriptEnvironment::getCurrentLane() const
{
    if (controller.getKillStateHandler().isOnAudioThread())
        return script::Lane::audio;

    return LockHelpers::isLockedBySameThread (&controller, LockHelpers::Type::ScriptLock) ? script::Lane::background : script::Lane::message;
}

std::optional<juce::String> InstanceScriptEnvironment::getEmbeddedScript (const juce::String& name) const
{
    return controller.getExternalScriptFromCollection (name);
}

void InstanceScriptEnvironment::callLater (ApiClass& object, ApiClass::Slot slot, const juce::var* arguments, const juce::String& place) const
{
    Call call { &object, slot, {}, place };
    std::copy_n (arguments, slot.numArguments, call.arguments.begin());
    ++object.numWaitingCalls;

    if (! waitingCalls.push (std::move (call), true))
        --object.numWaitingCalls;

    controller.getJavascriptThreadPool().addJob (JavascriptThreadPool::Task::Kind::HighPriorityCallback, &module, [this] (ScriptTaskTarget*)
    {
        runWaitingCalls();
        return juce::Result::ok();
    });
}

void InstanceScriptEnvironment::runWaitingCalls() const
{
    waitingCalls.callForEveryElement ([this] (Call& call)
    {
        try
        {
            call.object->invokeSlot (call.slot, call.arguments.data());

            if (ScriptComplaint::isListening())
                for (const auto& complaint : ScriptComplaint::takeAll())
                    if (complaints.addIfNotAlreadyThere (call.place + ": " + complaint))
                        warn (complaints[complaints.size() - 1]);
        }
        catch (const juce::String& error)
        {
            report (error);
        }
        catch (const std::exception& error)
        {
            report (error.what());
        }

        --call.object->numWaitingCalls;
        return QueueDrain::Continue;
    });
}

void InstanceScriptEnvironment::dropWaitingCalls() const
{
    waitingCalls.callForEveryElement ([] (Call& call)
    {
        --call.object->numWaitingCalls;
        return QueueDrain::Continue;
    });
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
