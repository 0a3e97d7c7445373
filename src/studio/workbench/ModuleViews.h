#pragma once

#include <span>
#include "studio/workbench/EditedInstrument.h"

namespace orva
{

/** A kind of view of a script module, in a tab of the workbench. The view is deleted before its module and the instrument. */
struct ModuleView
{
    const char* name;
    std::unique_ptr<juce::Component> (*create) (EditedInstrument&, JavascriptProcessor&);
};

/** In the order of their tabs. */
std::span<const ModuleView> getModuleViews();

} // namespace orva
