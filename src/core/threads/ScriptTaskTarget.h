#pragma once

#include <juce_core/juce_core.h>
#include "base/threads/WeakReference.h"

namespace orva
{

class Processor;

/** A script processor as the scripting thread sees it. Each task belongs to one. */
class ScriptTaskTarget
{
public:
    virtual ~ScriptTaskTarget() = default;

    /** The module that this script processor is. */
    virtual Processor* getTaskProcessor() noexcept = 0;

    /** Gives the script that runs next this much more time: it waited for the voices to end. */
    virtual void extendTimeOut (int milliseconds) = 0;

    /** Result of the last compilation. */
    virtual juce::Result getLastResult() const = 0;

protected:
    /** With the script lock held, before the module is taken apart: drops the tasks that wait for it. */
    void dropTasks()               { masterReference.clear(); }

private:
    ORVA_WEAK_REFERENCEABLE
};

} // namespace orva
