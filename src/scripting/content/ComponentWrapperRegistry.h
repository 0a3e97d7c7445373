#pragma once

#include <juce_core/juce_core.h>
#include "scripting/ScriptingNames.h"

namespace orva
{

class ScriptContentComponent;
class ScriptCreatedComponentWrapper;

/** The makers of widgets, by the type names of controls. The interface library fills it once per process, before the
    first editor; controls themselves know no widgets. */
class ComponentWrapperRegistry
{
public:
    /** The index is that of the control in its content. The caller owns the wrapper. */
    using Creator = ScriptCreatedComponentWrapper* (*) (ScriptContentComponent&, ScriptingApi::ScriptComponent&, int index);

    static void add (const juce::Identifier& type, Creator);

    /** Null for a type without a widget. */
    static Creator find (const juce::Identifier& type);
};

} // namespace orva
