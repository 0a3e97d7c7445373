#pragma once

#include "base/data/UndoStep.h"
#include "base/threads/WeakReference.h"
#include "core/tree/Processor.h"

namespace orva
{

/** Undo of a control that has changed an attribute of a module. It follows the attribute by its name: a script may have other
    controls by then. */
class UndoableControlEvent : public UndoStep
{
public:
    UndoableControlEvent (Processor& p, int index, float newValueToUse, float oldValueToUse)
        : processor (&p), parameterIndex (index), parameterName (p.getIdentifierForParameterIndex (index).toString()),
          newValue (newValueToUse), oldValue (oldValueToUse)
    {
    }

private:
    void go (Way) override;

    const WeakReference<Processor> processor;
    const int parameterIndex;
    const juce::String parameterName;
    const float newValue, oldValue;
};

} // namespace orva
