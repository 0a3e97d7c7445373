#pragma once

#include <juce_core/juce_core.h>
#include "base/threads/WeakReference.h"

namespace orva
{

/** A scripted panel, as the scripting thread sees it. */
class DeferredRepaintTarget
{
public:
    virtual ~DeferredRepaintTarget() = default;

    /** Scripting thread: makes a repaint request again that came on a thread that must not paint. */
    virtual void repaintDeferred() = 0;

private:
    ORVA_WEAK_REFERENCEABLE
};

} // namespace orva
