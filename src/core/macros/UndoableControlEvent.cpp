#include "core/macros/UndoableControlEvent.h"

namespace orva
{

bool UndoableControlEvent::setValue (float value) const
{
    if (processor == nullptr)
        return false;

    processor->setInternalAttribute (parameterIndex, value);
    processor->sendChangeMessage();
    return true;
}

} // namespace orva
