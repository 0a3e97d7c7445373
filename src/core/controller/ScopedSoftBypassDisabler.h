#pragma once

#include "core/controller/MainController.h"

namespace orva
{

/** While it lives, modules are bypassed at once instead of fading: for restoring a whole instrument. */
class ScopedSoftBypassDisabler
{
public:
    explicit ScopedSoftBypassDisabler (MainController* c) : controller (*c), previous (controller.isSoftBypassAllowed())
    {
        controller.setSoftBypassAllowed (false);
    }

    ~ScopedSoftBypassDisabler()    { controller.setSoftBypassAllowed (previous); }

private:
    MainController& controller;
    const bool previous;

    JUCE_DECLARE_NON_COPYABLE (ScopedSoftBypassDisabler)
};

} // namespace orva
