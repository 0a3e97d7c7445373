#pragma once

#include "core/tree/Processor.h"

namespace orva
{

/** One change of one module attribute by a control, with the way back. */
class UndoableControlEvent : public juce::UndoableAction
{
public:
    UndoableControlEvent (Processor* p, int index, float newValueToUse, float oldValueToUse)
        : processor (p), parameterIndex (index), newValue (newValueToUse), oldValue (oldValueToUse)
    {
    }

    /** Both return false when the module is gone. */
    bool perform() override     { return setValue (newValue); }
    bool undo() override        { return setValue (oldValue); }

private:
    bool setValue (float value) const;

    const juce::WeakReference<Processor> processor;
    const int parameterIndex;
    const float newValue, oldValue;
};

} // namespace orva
