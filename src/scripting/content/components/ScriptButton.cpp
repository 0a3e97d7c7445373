#include "scripting/content/components/ScriptButton.h"

#include "scripting/content/components/PanelChecks.h"
#include "scripting/content/components/PropertyChoices.h"
#include "scripting/graphics/ApiHelpers.h"

namespace orva::ScriptingApi
{

ScriptButton::ScriptButton (Content& c, const juce::Identifier& id, int x, int y) : ScriptComponent (c, id), image (c)
{
    addProperties ({ { "filmstripImage", "" },
                     { "numStrips", "2" },
                     { "isVertical", true },
                     { "scaleFactor", 1.0 },
                     { "radioGroup", 0 },
                     { "isMomentary", false } });

    setDefaultBounds (x, y, 128, 28);
    ScriptButton::deactivateDefaultProperties();
    initPropertyFromStoredValue (Index::filmstripImage);

    addFunction ("setPopupData", api<&ScriptButton::setPopupData>);
}

void ScriptButton::deactivateDefaultProperties()
{
    deactivate ({ PropertyIndex::max, PropertyIndex::min });
    activate ({ PropertyIndex::isPluginParameter });
}

juce::StringArray ScriptButton::getPropertyChoices (int index) const
{
    return index == Index::filmstripImage ? PropertyChoices::getImages (*getController(), { "Load new File", defaultSkin })
                                          : ScriptComponent::getPropertyChoices (index);
}

void ScriptButton::resetValueToDefault()
{
    setValue (toInt (getPropertyByIndex (PropertyIndex::defaultValue)));
}

void ScriptButton::applyProperty (int index, const juce::var& newValue, juce::NotificationType notification)
{
    if (index == Index::filmstripImage)
        image.load (newValue.toString() != defaultSkin ? newValue.toString() : juce::String());

    ScriptComponent::applyProperty (index, newValue, notification);
}

void ScriptButton::setPopupData (const juce::var& data, const juce::var& position)
{
    auto result = juce::Result::ok();
    popup.set ({ data, ApiHelpers::getIntRectangleFromVar (position, &result) });

    if (result.failed())
        throw juce::String ("position must be an array with this structure: [x, y, w, h]");

    PanelChecks::check (data, *getController());
    sendUpdate();
}

} // namespace orva::ScriptingApi
