#include "scripting/content/components/ScriptedViewport.h"

#include "scripting/content/components/PropertyChoices.h"
#include "scripting/graphics/ApiHelpers.h"

namespace orva::ScriptingApi
{

ScriptedViewport::ScriptedViewport (Content& c, const juce::Identifier& id, int x, int y) : ScriptComponent (c, id)
{
    addProperties ({ { "scrollBarThickness", 16.0 },
                     { "autoHide", true },
                     { "useList", false },
                     { "items", "" },
                     { "fontName", "Arial" },
                     { "fontSize", 13.0 },
                     { "fontStyle", "plain" },
                     { "alignment", "centred" } });

    setDefaultBounds (x, y, 200, 100);
    deactivate ({ PropertyIndex::macroControl });
    ScriptedViewport::deactivateDefaultProperties();
    activate ({ PropertyIndex::isPluginParameter });
}

void ScriptedViewport::deactivateDefaultProperties()
{
    deactivate ({ PropertyIndex::max, PropertyIndex::min });
}

juce::StringArray ScriptedViewport::getPropertyChoices (int index) const
{
    switch (index)
    {
        case Index::fontName:   return PropertyChoices::getFontNames (*getController());
        case Index::fontStyle:  return PropertyChoices::getFontStyles();
        case Index::alignment:  return ApiHelpers::getJustificationNames();
        default:                return ScriptComponent::getPropertyChoices (index);
    }
}

std::vector<ScriptComponent::LinkOverride> ScriptedViewport::getLinkOverrides() const
{
    auto overrides = ScriptComponent::getLinkOverrides();
    overrides.push_back ({ Index::items, juce::var::undefined() });
    overrides.push_back ({ Index::useList, juce::var::undefined() });
    return overrides;
}

void ScriptedViewport::resetValueToDefault()
{
    setValue (toInt (getPropertyByIndex (PropertyIndex::defaultValue)));
}

/** An empty list may get its rows later. */
bool ScriptedViewport::isValueUnknown() const
{
    const auto numRows = getItemList().size();
    return numRows > 0 && toInt (getValue()) >= numRows;
}

juce::StringArray ScriptedViewport::getItemList() const
{
    return juce::StringArray::fromLines (getPropertyByIndex (Index::items).toString());
}

juce::Justification ScriptedViewport::getJustification() const
{
    return ApiHelpers::getJustification (getPropertyByIndex (Index::alignment).toString());
}

} // namespace orva::ScriptingApi
