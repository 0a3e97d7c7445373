/*
 * Holds the thread of compiled code by polling two flags, and informs listeners later on the
 * message thread. pause() ends once resume() or abort() has set its flag. After an abort, reset()
 * has to come before the next run, or pause() returns at once.
 */
#include "snex/runtime/BreakpointHandler.h"

namespace snex::jit
{

TypedValue* BreakpointHandler::watch (const SymbolRecord& symbol, bool isOfClass)
{
    for (auto& entry : entries)
    {
        // Entries fill from the front and are freed all together, so a variable's own entry comes
        // before the first free one and none is listed twice.
        if (entry.inUse && entry.symbol.id != symbol.id)
            continue;

        if (! entry.inUse)
            ++numUsedEntries;

        // The value starts again from 0 in the variable's type, while the flag is kept.
        entry = { symbol, TypedValue (0).convertedTo (symbol.type.typeId), isOfClass ? 1 : 0, entry.flag, true };
        return &entry.value;
    }

    return nullptr;
}

void BreakpointHandler::pause()
{
    if (! active || abortFlag)
        return;

    // Cleared before the wait, or an earlier resume() would end this one immediately.
    running = resumeFlag = false;
    triggerAsyncUpdate();

    while (! abortFlag && ! resumeFlag)
        juce::Thread::sleep (100);
}

void BreakpointHandler::resume()
{
    if (abortFlag)
        return;

    running = resumeFlag = true;
    triggerAsyncUpdate();
}

void BreakpointHandler::reset()
{
    abortFlag = false;
    running = true;
    numUsedEntries = 0;

    for (auto& entry : entries)
        entry.inUse = false;
}

void BreakpointHandler::addListener (Listener* listener)
{
    listeners.addIfNotAlreadyThere (listener);
}

void BreakpointHandler::removeListener (Listener* listener)
{
    listeners.removeAllInstancesOf (listener);
}

void BreakpointHandler::handleAsyncUpdate()
{
    // Goes over a copy, since a listener may remove itself or others during the call.
    for (const auto& listener : juce::Array (listeners))
        if (auto* const l = listener.get())
            l->breakpointsChanged (*this, running);
}

} // namespace snex::jit
