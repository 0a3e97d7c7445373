#include "core/controller/ProcessorChangeHandler.h"

#include "core/tree/Processor.h"

namespace orva
{

ProcessorChangeHandler::~ProcessorChangeHandler()
{
    cancelPendingUpdate();
}

void ProcessorChangeHandler::sendProcessorChangeMessage (Processor* processor, EventType event)
{
    {
        const juce::ScopedLock lock (changeLock);
        changedProcessor = processor;
        pendingEvent = event;
    }

    triggerAsyncUpdate();
}

void ProcessorChangeHandler::handleAsyncUpdate()
{
    WeakReference<Processor> processor;
    auto event = EventType::None;

    {
        const juce::ScopedLock lock (changeLock);
        std::swap (processor, changedProcessor);
        std::swap (event, pendingEvent);
    }

    if (processor != nullptr)
        listeners.call ([&] (Listener& l) { l.moduleTreeChanged (processor.get(), event); });
}

} // namespace orva
