#include "plugin/HostControls.h"

#include "core/controller/MainController.h"
#include "core/threads/LockHelpers.h"
#include "scripting/content/Content.h"

namespace orva
{

HostControls::HostControls (MainController& c, juce::AudioProcessor& processor) : controller (c)
{
    for (auto* module : JavascriptMidiProcessor::findFrontModules (controller))
    {
        for (auto* control : module->getScriptingContent()->getComponents())
            if (auto parameter = ScriptedControlAudioParameter::create (*module, *control))
            {
                entries.push_back ({ parameter.get(), std::make_unique<std::atomic<bool>> (false) });
                processor.addParameter (parameter.release());
            }

        modules.push_back (module);
        module->setHostLink (this);
    }
}

HostControls::~HostControls()
{
    for (auto& module : modules)
        if (module != nullptr)
            dynamic_cast<JavascriptMidiProcessor&> (*module).setHostLink (nullptr);
}

void HostControls::applyInBlock()
{
    const KillStateHandler::ScopedAudioThread audioThread (controller.getKillStateHandler());

    // The modules and their scripts stay as they are as long as this is held.
    if (const LockHelpers::TryLock lock (controller, LockHelpers::Type::AudioLock); lock.isLocked())
        applyNow();
}

void HostControls::applyNow()
{
    for (auto& entry : entries)
        entry.parameter->applyHostValue();
}

void HostControls::controlChanged (const ScriptingApi::ScriptComponent& control)
{
    const auto isAudioThread = controller.getKillStateHandler().getCurrentThread() == KillStateHandler::TargetThread::AudioThread;

    for (auto& entry : entries)
    {
        if (! entry.parameter->isFor (control))
            continue;

        // Later nobody knows any more who has changed it.
        if (entry.parameter->isBeingApplied())
            return;

        if (! isAudioThread)
            return entry.parameter->sendToHost();

        *entry.hasChanged = true;
        return triggerAsyncUpdate();
    }
}

/** A host that records automation leaves a parameter to the user only in between. */
void HostControls::controlHeld (const ScriptingApi::ScriptComponent& control, bool isHeld)
{
    for (auto& entry : entries)
    {
        if (! entry.parameter->isFor (control))
            continue;

        if (isHeld)
            entry.parameter->beginChangeGesture();
        else
            entry.parameter->endChangeGesture();
    }
}

void HostControls::handleAsyncUpdate()
{
    for (auto& entry : entries)
        if (entry.hasChanged->exchange (false))
            entry.parameter->sendToHost();
}

} // namespace orva
