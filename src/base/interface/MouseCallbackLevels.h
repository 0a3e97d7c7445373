#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** How much a panel or image of an interface reports of the mouse; each level includes those before it. */
enum class MouseCallbackLevel
{
    none = 0,
    contextMenu,
    clicks,
    hover,
    dragging,
    all
};

/** Their names, in order: the choices of "allowCallbacks". */
inline const juce::StringArray mouseCallbackLevelNames
{
    "No Callbacks",
    "Context Menu",
    "Clicks Only",
    "Clicks & Hover",
    "Clicks, Hover & Dragging",
    "All Callbacks"
};

} // namespace orva
