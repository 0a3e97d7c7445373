#include "core/threads/SafeFunctionCall.h"

#include "core/controller/MainController.h"
#include "core/logging/DebugLogger.h"
#include "core/macros/TurnOfState.h"
#include "core/tree/Processor.h"

namespace orva
{

SafeFunctionCall::SafeFunctionCall (Processor* p, Function f)
    : function (std::move (f)), processor (p), hasProcessor (p != nullptr), state (TurnOfState::state)
{
}

SafeFunctionCall::Status SafeFunctionCall::call() const
{
    if (! hasProcessor)
        return Status::processorWasDeleted;

    auto* p = processor.get();

    if (p == nullptr)
        return Status::nullPointerCall;

    if (p->isPendingDelete())
        return Status::processorWasDeleted;

    const juce::ScopedValueSetter<int> present (TurnOfState::state, state);
    return callNow (p, function);
}

static SafeFunctionCall::Status reportFailure (Processor* processor, const juce::String& reason)
{
    if (processor != nullptr)
    {
        const auto text = processor->getId() + " can't be changed: " + reason;
        processor->getMainController()->getDebugLogger().logMessage (text);
        processor->getMainController()->postOverlayMessage (OverlayMessageBroadcaster::CustomError, text);
    }

    return SafeFunctionCall::Status::failed;
}

SafeFunctionCall::Status SafeFunctionCall::callNow (Processor* processor, const Function& function)
{
    try
    {
        return function (processor);
    }
    catch (const AbortSignal&)
    {
        return Status::cancelled;
    }
    catch (const std::bad_alloc&)
    {
        return reportFailure (processor, "there isn't enough memory");
    }
    catch (const std::exception& error)
    {
        return reportFailure (processor, error.what());
    }
}

} // namespace orva
