#include "scripting/content/components/ScriptImage.h"

#include "scripting/content/components/PropertyChoices.h"
#include "scripting/engine/api/CallbackArgument.h"

namespace orva::ScriptingApi
{

ScriptImage::ScriptImage (Content& c, const juce::Identifier& id, int x, int y) : ScriptComponent (c, id), image (c)
{
    addProperties ({ { "alpha", 1.0 },
                     { "fileName", "" },
                     { "offset", 0 },
                     { "scale", 1.0 },
                     { "allowCallbacks", false },
                     { "popupMenuItems", "" },
                     { "popupOnRightClick", true } });

    setDefaultBounds (x, y, 50, 50);
    setDefaults ({ { "saveInPreset", false } });
    priorityProperties = { Index::fileName };
    ScriptImage::deactivateDefaultProperties();
    initPropertyFromStoredValue (Index::fileName);

    addFunction ("setImageFile", api<&ScriptImage::setImageFile>);
    addFunction ("setAlpha", api<&ScriptImage::setAlpha>);
}

void ScriptImage::deactivateDefaultProperties()
{
    deactivate ({ PropertyIndex::bgColour, PropertyIndex::itemColour, PropertyIndex::itemColour2, PropertyIndex::max, PropertyIndex::min,
                  PropertyIndex::defaultValue, PropertyIndex::textColour, PropertyIndex::macroControl, PropertyIndex::linkedTo });
}

std::optional<int> ScriptImage::getMovingPart (const juce::var& mouseEvent) const
{
    const auto* event = dynamic_cast<const CallbackArgument*> (mouseEvent.getObject());
    return event != nullptr && event->isMovement ? std::optional (0) : std::nullopt;
}

juce::StringArray ScriptImage::getPropertyChoices (int index) const
{
    switch (index)
    {
        case Index::fileName:           return PropertyChoices::getImages (*getController(), { "Load new File" });
        case Index::allowCallbacks:     return mouseCallbackLevelNames;
        default:                        return ScriptComponent::getPropertyChoices (index);
    }
}

void ScriptImage::applyProperty (int index, const juce::var& newValue, juce::NotificationType notification)
{
    if (index == Index::fileName)
        image.load (newValue.toString());

    ScriptComponent::applyProperty (index, newValue, notification);
}

/** The second argument has lost its meaning: the pool finds files and embedded images alike. */
void ScriptImage::setImageFile (const juce::String& fileName, bool)
{
    applyProperty (Index::fileName, fileName, juce::sendNotification);
}

void ScriptImage::setAlpha (Within<0, 1, float> newAlpha)
{
    applyProperty (Index::alpha, static_cast<double> (newAlpha), juce::sendNotification);
}

juce::Image ScriptImage::getImage() const
{
    const auto loaded = image.get();
    const auto bounds = getPosition();
    return loaded.isValid() ? loaded : PoolHelpers::getEmptyImage (bounds.getWidth(), bounds.getHeight());
}

juce::StringArray ScriptImage::getPopupMenuItems() const
{
    return PropertyChoices::splitItems (getPropertyByIndex (Index::popupMenuItems).toString());
}

} // namespace orva::ScriptingApi
