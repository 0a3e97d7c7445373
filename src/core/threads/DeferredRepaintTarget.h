#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** A scripted panel, as the scripting thread sees it. */
class DeferredRepaintTarget
{
public:
    DeferredRepaintTarget()             { juce::WeakReference<DeferredRepaintTarget> createMaster (this); }
    virtual ~DeferredRepaintTarget()    = default;

    /** Scripting thread: makes a repaint request again that came on a thread that must not paint. */
    virtual void repaintDeferred() = 0;

private:
    JUCE_DECLARE_WEAK_REFERENCEABLE (DeferredRepaintTarget)
};

} // namespace orva
