#include "scripting/content/components/ScriptLabel.h"

#include "scripting/content/Content.h"
#include "scripting/content/components/PropertyChoices.h"
#include "scripting/graphics/ApiHelpers.h"

namespace orva::ScriptingApi
{

ScriptLabel::ScriptLabel (Content& c, const juce::Identifier& id, int x, int y) : ScriptComponent (c, id)
{
    constexpr juce::int64 transparent = 0, white = 0xffffffff;

    addProperties ({ { "fontName", "Arial" },
                     { "fontSize", 13.0 },
                     { "fontStyle", "plain" },
                     { "alignment", "centred" },
                     { "editable", true },
                     { "multiline", false } });

    setDefaultBounds (x, y, 128, 28);
    setDefaults ({ { "saveInPreset", false }, { "bgColour", transparent }, { "itemColour", transparent }, { "textColour", white } });
    ScriptLabel::deactivateDefaultProperties();

    addFunction ("setEditable", api<&ScriptLabel::setEditable>);
}

void ScriptLabel::deactivateDefaultProperties()
{
    deactivate ({ PropertyIndex::defaultValue, PropertyIndex::min, PropertyIndex::max });
}

juce::StringArray ScriptLabel::getPropertyChoices (int index) const
{
    switch (index)
    {
        case Index::fontName:   return PropertyChoices::getFontNames (*getController());
        case Index::alignment:  return ApiHelpers::getJustificationNames();

        case Index::fontStyle:
        {
            auto styles = PropertyChoices::getFontStyles();
            styles.add ("Password");
            return styles;
        }

        default:
            return ScriptComponent::getPropertyChoices (index);
    }
}

bool ScriptLabel::isClickable() const
{
    return getPropertyByIndex (Index::editable) && ScriptComponent::isClickable();
}

juce::Justification ScriptLabel::getJustification() const
{
    return ApiHelpers::getJustification (getPropertyByIndex (Index::alignment).toString());
}

//==============================================================================
void ScriptLabel::setValue (const juce::var& newText)
{
    if (! newText.isString())
        return;

    isSetByScript = true;
    setPropertyByIndex (PropertyIndex::text, newText, juce::dontSendNotification);
    sendToFollowers (newText);
    sendUpdate();
}

void ScriptLabel::applyProperty (int index, const juce::var& newValue, juce::NotificationType notification)
{
    if (index == PropertyIndex::text)
        setValue (newValue.toString());

    ScriptComponent::applyProperty (index, newValue, notification);
}

void ScriptLabel::setEditable (bool shouldBeEditable)
{
    if (getContent().isCreationAllowed())
        setPropertyByIndex (Index::editable, shouldBeEditable, juce::dontSendNotification);
    else
        reportObjectError ([] { return "the editable state of a label can't be changed after onInit()"; });
}

//==============================================================================
juce::ValueTree ScriptLabel::exportAsValueTree() const
{
    auto tree = ScriptComponent::exportAsValueTree();
    tree.setProperty (PropertyIds::value, getValue(), nullptr);
    return tree;
}

void ScriptLabel::restoreFromValueTree (const juce::ValueTree& tree)
{
    setValue (tree[PropertyIds::value].toString());
}

} // namespace orva::ScriptingApi
