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

    /** The properties for the colours of a panel, and what its data calls them. */
    const std::array<std::pair<int, juce::Identifier>, 5> colourMembers
    {{
        { PropertyIndex::bgColour, "bgColour" }, { PropertyIndex::textColour, "textColour" }, { PropertyIndex::itemColour, "itemColour1" },
        { PropertyIndex::itemColour2, "itemColour2" }, { ScriptFloatingTile::Index::itemColour3, "itemColour3" }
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

    juce::StringArray names;

    for (int i = 0; i < numScriptPanelTypes; ++i)
        names.add (panelTypes[firstScriptPanelType + i].id);

    return names;
}

juce::StringArray ScriptFloatingTile::getAllowedTexts (int index) const
{
    return index == Index::contentType ? PanelChecks::getTypes() : ScriptComponent::getAllowedTexts (index);
}

//==============================================================================
void ScriptFloatingTile::applyProperty (int index, const juce::var& newValue, juce::NotificationType notification)
{
    switch (index)
    {
        case Index::contentType:    setMembers ({ { typeId, newValue.toString() } }); arrangement.set ({}); break;
        case Index::font:           setMembers ({ { fontId, newValue } }); break;
        case Index::fontSize:       setMembers ({ { fontSizeId, newValue } }); break;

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
            for (const auto& [property, member] : colourMembers)
                if (property == index)
                    setColourMember (member, newValue);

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

/** The data with the colours and the font that the control's properties say, where it names no others. */
juce::var ScriptFloatingTile::withOwnLook (const juce::var& panel) const
{
    juce::NamedValueSet members, colours;

    const auto add = [this] (auto& target, int index, const juce::Identifier& member)
    {
        if (const auto value = getPropertyByIndex (index); getProperties().isScripted (index) || value != getProperties().getDefault (index))
            target.set (member, value);
    };

    add (members, Index::font, fontId);
    add (members, Index::fontSize, fontSizeId);

    for (const auto& [property, member] : colourMembers)
        add (colours, property, member);

    const auto named = getMembers (panel);

    for (const auto& colour : getMembers (named[colourDataId]))
        colours.set (colour.name, colour.value);

    for (const auto& member : named)
        members.set (member.name, member.value);

    if (! colours.isEmpty())
        members.set (colourDataId, createObject (colours));

    return createObject (members);
}

/** The widget makes its panel anew even when the type is the same as before. */
void ScriptFloatingTile::setContentData (const juce::var& newData)
{
    PanelChecks::check (newData, *getController());
    contentData.set (newData.getDynamicObject() != nullptr ? withOwnLook (newData) : newData);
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
