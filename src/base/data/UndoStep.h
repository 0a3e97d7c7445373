#pragma once

#include <juce_data_structures/juce_data_structures.h>

namespace orva
{

/** A step that can be undone. JUCE forgets the whole history when one fails, so none of ours does: what is gone is skipped. */
class UndoStep : public juce::UndoableAction
{
public:
    bool perform() final    { go (Way::forward); return true; }
    bool undo() final       { go (Way::back); return true; }

protected:
    enum class Way { forward, back };

    /** Forward is also called when the step is added. */
    virtual void go (Way) = 0;
};

} // namespace orva
