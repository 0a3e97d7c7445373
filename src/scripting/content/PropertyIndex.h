#pragma once

#include <juce_core/juce_core.h>

namespace orva::ScriptingApi
{

/** The places of the properties that every control has. Those of its own type follow from `numBaseProperties` on. */
namespace PropertyIndex
{
    enum Index
    {
        text, visible, enabled, x, y, width, height, min, max, defaultValue, tooltip, bgColour, itemColour, itemColour2,
        textColour, macroControl, saveInPreset, isPluginParameter, pluginParameterName, isMetaParameter, linkedTo,
        useUndoManager, parentComponent, processorId, parameterId,
        numBaseProperties
    };
}

/** Their names in scripts and in stored interfaces, as far as the code compares them. */
namespace PropertyIds
{
    #define ORVA_DECLARE_ID(name) inline const juce::Identifier name (#name);

    ORVA_DECLARE_ID (type)
    ORVA_DECLARE_ID (id)
    ORVA_DECLARE_ID (text)
    ORVA_DECLARE_ID (x)
    ORVA_DECLARE_ID (y)
    ORVA_DECLARE_ID (width)
    ORVA_DECLARE_ID (height)
    ORVA_DECLARE_ID (min)
    ORVA_DECLARE_ID (max)
    ORVA_DECLARE_ID (defaultValue)
    ORVA_DECLARE_ID (parentComponent)
    ORVA_DECLARE_ID (saveInPreset)
    ORVA_DECLARE_ID (value)

    #undef ORVA_DECLARE_ID
}

/** The types of nodes in stored interfaces and control values. */
namespace TreeTypes
{
    inline const juce::Identifier ContentProperties ("ContentProperties"), Component ("Component"), Content ("Content"), Control ("Control");
}

} // namespace orva::ScriptingApi
