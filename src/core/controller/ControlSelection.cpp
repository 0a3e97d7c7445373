#include "core/controller/ControlSelection.h"

namespace orva
{

void ControlSelection::select (juce::ReferenceCountedObject& control, Processor& itsModule)
{
    replace ({ &control }, &itsModule);
}

void ControlSelection::clear()
{
    if (! getControls().empty())
        replace ({}, getModule());
}

void ControlSelection::replace (std::vector<Control> newControls, Processor* newModule)
{
    {
        const juce::ScopedLock sl (lock);
        controls.swap (newControls);        // the old ones are released outside
        module = newModule;
    }

    sendSelectionChange();
}

std::vector<ControlSelection::Control> ControlSelection::getControls() const
{
    const juce::ScopedLock sl (lock);
    return controls;
}

Processor* ControlSelection::getModule() const
{
    const juce::ScopedLock sl (lock);
    return module;
}

void ControlSelection::sendSelectionChange()
{
    if (juce::MessageManager::existsAndIsLockedByCurrentThread())
        handleAsyncUpdate();
    else if (listeners.size() > 0)
        triggerAsyncUpdate();
}

void ControlSelection::handleAsyncUpdate()
{
    const auto* selected = getModule();

    listeners.call ([&] (Listener& listener)
    {
        if (listener.module == selected)
            listener.selectionChanged (*this);
    });
}

} // namespace orva
