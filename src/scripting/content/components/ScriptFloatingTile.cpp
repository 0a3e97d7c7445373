#include "scripting/content/components/ScriptFloatingTile.h"

#include "base/checked/CheckedInput.h"
#include "base/interface/PanelTypes.h"
#include "base/variables/SharedProperties.h"
#include "scripting/content/components/PropertyChoices.h"
#include "scripting/engine/run/DeepValues.h"

namespace orva::ScriptingApi
{

namespace
{
    const juce::Identifier typeId ("Type"), colourDataId ("ColourData"), fontId ("Font"), fontSizeId ("FontSize");

    /** The members of an object, or none. */
    juce::NamedValueSet getMembers (const juce::var& value)
    {
        auto* object = value.getDynamicObject();
        return object != nullptr ? SharedProperties (*object).copy() : juce::NamedValueSet();
    }

    juce::var createObject (const juce::NamedValueSet& members)
    {
        juce::DynamicObject::Ptr object (new juce::DynamicObject());
        object->getProperties() = members;
        return object.get();
    }
}

ScriptFloatingTile::ScriptFloatingTile (Content& c, const juce::Identifier& id, int x, int y) : ScriptComponent (c, id)
{
    addProperties ({ { "itemColour3", 0 },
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

    juce::StringArray ids;

    for (int i = 0; i < numScriptPanelTypes; ++i)
        ids.add (panelTypes[firstScriptPanelType + i].id);

    return ids;
}

//==============================================================================
void ScriptFloatingTile::applyProperty (int index, const juce::var& newValue, juce::NotificationType notification)
{
    switch (index)
    {
        case Index::contentType:            setMembers ({ { typeId, newValue.toString() } }); arrangement.set ({}); break;
        case Index::font:                   setMembers ({ { fontId, newValue } }); break;
        case Index::fontSize:               setMembers ({ { fontSizeId, newValue } }); break;
        case PropertyIndex::bgColour:       setColourMember ("bgColour", newValue); break;
        case PropertyIndex::textColour:     setColourMember ("textColour", newValue); break;
        case PropertyIndex::itemColour:     setColourMember ("itemColour1", newValue); break;
        case PropertyIndex::itemColour2:    setColourMember ("itemColour2", newValue); break;
        case Index::itemColour3:            setColourMember ("itemColour3", newValue); break;

        case Index::data:
            if (juce::var parsed; checked::parseJson (newValue.toString(), parsed) && parsed.getDynamicObject() != nullptr)
                setMembers (getMembers (parsed));

            arrangement.set ({});
            break;

        default:
            break;
    }

    ScriptComponent::applyProperty (index, newValue, notification);
}

/** Widgets may be reading the present object, so a changed one takes its place. */
void ScriptFloatingTile::setMembers (const juce::NamedValueSet& newMembers)
{
    auto members = getMembers (contentData.get());

    for (auto& member : newMembers)
        members.set (member.name, member.value);

    contentData.set (createObject (members));
}

void ScriptFloatingTile::setColourMember (const juce::Identifier& name, const juce::var& colour)
{
    auto colours = getMembers (getMembers (contentData.get())[colourDataId]);
    colours.set (name, colour);
    setMembers ({ { colourDataId, createObject (colours) } });
}

/** The widget makes its panel anew even when the type is the same as before. */
void ScriptFloatingTile::setContentData (const juce::var& newData)
{
    contentData.set (newData);
    arrangement.set ({});

    if (newData.getDynamicObject() != nullptr)
    {
        setPropertyByIndex (Index::contentType, getMembers (newData)[typeId], juce::dontSendNotification);
        sendPropertyChange (Index::contentType);
    }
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
