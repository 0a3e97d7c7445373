#include "core/threads/SafeFunctionCall.h"

#include "core/tree/Processor.h"

namespace orva
{

SafeFunctionCall::SafeFunctionCall (Processor* p, Function f)
    : function (std::move (f)), processor (p), hasProcessor (p != nullptr)
{
}

SafeFunctionCall::Status SafeFunctionCall::call() const
{
    if (! hasProcessor)
        return Status::processorWasDeleted;

    if (processor == nullptr)
        return Status::nullPointerCall;

    if (processor->isPendingDelete())
        return Status::processorWasDeleted;

    try
    {
        return function (processor.get());
    }
    catch (const AbortSignal&)
    {
        return Status::cancelled;
    }
}

} // namespace orva
