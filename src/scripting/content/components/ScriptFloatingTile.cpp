#include "scripting/content/components/ScriptFloatingTile.h"

#include "base/checked/CheckedInput.h"
#include "base/interface/PanelTypes.h"
#include "core/controller/MainController.h"
#include "scripting/content/components/PanelChecks.h"
#include "scripting/content/components/PropertyChoices.h"
#include "scripting/engine/run/DeepValues.h"
#include "scripting/graphics/ApiHelpers.h"

namespace orva::ScriptingApi
{

using ApiHelpers::getMembers;

namespace
{
    const juce::Identifier typeId ("Type"), colourDataId ("ColourData"), fontId ("Font"), fontSizeId ("FontSize");

    /** The properties for the look of a panel, and what its data calls them. */
    const std::array<std::pair<int, juce::Identifier>, 7> lookMembers
    {{
        { PropertyIndex::bgColour, "bgColour" }, { PropertyIndex::textColour, "textColour" }, { PropertyIndex::itemColour, "itemColour1" },
        { PropertyIndex::itemColour2, "itemColour2" }, { ScriptFloatingTile::Index::itemColour3, "itemColour3" },
        { ScriptFloatingTile::Index::font, fontId }, { ScriptFloatingTile::Index::fontSize, fontSizeId }
    }};

    juce::var createObject (const juce::NamedValueSet& members)
    {
        juce::DynamicObject::Ptr object (new juce::DynamicObject());
        object->getProperties() = members;
        return object.get();
    }
}

ScriptFloatingTile::ScriptFloatingTile (Content& c, const juce::Identifier& id, int x, int y) : ScriptComponent (c, id)
{
    addProperties ({ { "itemColour3", juce::int64 (0) },
                     { "updateAfterInit", true },
                     { "ContentType", "Empty" },
                     { "Font", "Default" },
                     { "FontSize", 14.0 },
                     { "Data", "{\n}" } });

    setDefaultBounds (x, y, 200, 100);
    setDefaults ({ { "saveInPreset", false } });
    priorityProperties = { Index::contentType };
    ScriptFloatingTile::deactivateDefaultProperties();

    addFunction ("setContentData", api<&ScriptFloatingTile::setContentData>);
}

void ScriptFloatingTile::deactivateDefaultProperties()
{
    deactivate ({ PropertyIndex::saveInPreset, PropertyIndex::macroControl, PropertyIndex::isPluginParameter, PropertyIndex::min,
                  PropertyIndex::max, PropertyIndex::defaultValue, PropertyIndex::pluginParameterName, PropertyIndex::text,
                  PropertyIndex::tooltip, PropertyIndex::useUndoManager, PropertyIndex::processorId, PropertyIndex::parameterId,
                  PropertyIndex::isMetaParameter, PropertyIndex::linkedTo });
}

juce::StringArray ScriptFloatingTile::getPropertyChoices (int index) const
{
    if (index == Index::font)
        return PropertyChoices::getFontNames (*getController());

    if (index != Index::contentType)
        return ScriptComponent::getPropertyChoices (index);

    return { PanelChecks::getTypes().begin() + firstScriptPanelType, numScriptPanelTypes };
}

juce::StringArray ScriptFloatingTile::getAllowedTexts (int index) const
{
    return index == Index::contentType ? PanelChecks::getTypes() : ScriptComponent::getAllowedTexts (index);
}

//==============================================================================
void ScriptFloatingTile::applyProperty (int index, const juce::var& newValue, juce::NotificationType notification)
{
    const auto dataBefore = contentData.get();

    switch (index)
    {
        case Index::contentType:    setMembers ({ { typeId, newValue.toString() } }); arrangement.set ({}); break;

        case Index::data:
            if (juce::var parsed; checked::parseJson (newValue.toString(), parsed) && parsed.getDynamicObject() != nullptr)
            {
                PanelChecks::check (parsed, *getController(), getMembers (contentData.get())[typeId].toString());
                setMembers (getMembers (parsed));
            }
            else
            {
                reportObjectError ([] { return "\"Data\" is no JSON object"; });
            }

            arrangement.set ({});
            break;

        default:
            for (const auto& [property, member] : lookMembers)
                if (property == index)
                    setLook (member, newValue);

            break;
    }

    ScriptComponent::applyProperty (index, newValue, notification);

    // The property may have had this value before, and the data another one.
    if (contentData.get() != dataBefore)
        sendPropertyChange (index);
}

/** Widgets may be reading the present object, so a changed one takes its place. */
void ScriptFloatingTile::setMembers (const juce::NamedValueSet& newMembers)
{
    auto members = getMembers (contentData.get());
    auto isChanged = false;

    for (auto& member : newMembers)
        isChanged = members.set (member.name, member.value) || isChanged;

    if (isChanged)
        contentData.set (createObject (members));
}

void ScriptFloatingTile::setLook (const juce::Identifier& member, const juce::var& value)
{
    if (member == fontId || member == fontSizeId)
        return setMembers ({ { member, value } });

    auto colours = getMembers (getMembers (contentData.get())[colourDataId]);

    if (colours.set (member, value))
        setMembers ({ { colourDataId, createObject (colours) } });
}

/** The widget makes its panel anew even when the type is the same as before. */
void ScriptFloatingTile::setContentData (const juce::var& newData)
{
    PanelChecks::check (newData, *getController());
    arrangement.set ({});

    if (newData.getDynamicObject() == nullptr)
        return contentData.set (newData);

    const auto members = getMembers (newData), colours = getMembers (members[colourDataId]);
    contentData.set (createObject (members));

    // The control's properties say what the data leaves out.
    for (const auto& [index, member] : lookMembers)
    {
        const auto value = getPropertyByIndex (index);
        const auto isSet = getProperties().isScripted (index) || value != getProperties().getDefault (index);

        if (isSet && ! members.contains (member) && ! colours.contains (member))
            setLook (member, value);
    }

    setPropertyByIndex (Index::contentType, members[typeId], juce::dontSendNotification);
    sendPropertyChange (Index::contentType);
}

/** The panel that shows the module may lie within others. */
void ScriptFloatingTile::moduleHasCome (const Processor& module)
{
    if (script::toJsonWithoutLoops (contentData.get()).contains (module.getId().quoted()))
        sendUpdate();
}

juce::var ScriptFloatingTile::getContentData() const
{
    try
    {
        return script::cloneDeeply (contentData.get());
    }
    catch (const juce::String&)     // the object contains itself
    {
        return {};
    }
}

} // namespace orva::ScriptingApi
