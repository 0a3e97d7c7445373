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
                places.add (NameIndex::hashOf (control->getName()), static_cast<int> (entries.size()));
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

HostControls::Entry* HostControls::find (const ScriptingApi::ScriptComponent& control)
{
    const auto place = places.find (NameIndex::hashOf (control.getName()), [&] (int i) { return entries[static_cast<size_t> (i)].parameter->isFor (control); });
    return place >= 0 ? &entries[static_cast<size_t> (place)] : nullptr;
}

void HostControls::controlChanged (const ScriptingApi::ScriptComponent& control)
{
    const auto* entry = find (control);

    // Later nobody knows any more who has changed it.
    if (entry == nullptr || entry->parameter->isBeingApplied())
        return;

    if (controller.getKillStateHandler().getCurrentThread() != KillStateHandler::TargetThread::AudioThread)
        return entry->parameter->sendToHost();

    *entry->hasChanged = true;
    triggerAsyncUpdate();
}

/** A host that records automation leaves a parameter to the user only in between. */
void HostControls::controlHeld (const ScriptingApi::ScriptComponent& control, bool isHeld)
{
    if (const auto* entry = find (control))
        isHeld ? entry->parameter->beginChangeGesture() : entry->parameter->endChangeGesture();
}

void HostControls::handleAsyncUpdate()
{
    for (auto& entry : entries)
        if (entry.hasChanged->exchange (false))
            entry.parameter->sendToHost();
}

} // namespace orva
