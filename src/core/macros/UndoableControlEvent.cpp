#include "core/macros/UndoableControlEvent.h"
#include "core/macros/ParameterLookup.h"

namespace orva
{

void UndoableControlEvent::go (Way way)
{
    if (processor == nullptr)
        return;

    if (const auto index = findSavedParameter (*processor, parameterName, parameterIndex); index >= 0)
        processor->setAttribute (index, way == Way::forward ? newValue : oldValue, juce::sendNotification);
}

} // namespace orva
