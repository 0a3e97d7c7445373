#pragma once

#include "scripting/content/ScriptComponent.h"

namespace orva::ScriptingApi
{

/** A place for one panel of the tiled interface, such as a keyboard or the preset browser. The panel is described by an object in
    the form that tiles read, which the properties and the script fill. */
class ScriptFloatingTile : public ScriptComponent
{
public:
    struct Index
    {
        enum { itemColour3 = PropertyIndex::numBaseProperties, updateAfterInit, contentType, font, fontSize, data };
    };

    ScriptFloatingTile (Content&, const juce::Identifier& name, int x, int y);

    static juce::Identifier getClassType()                  { return "ScriptFloatingTile"; }
    juce::Identifier getObjectName() const override         { return getClassType(); }
    juce::StringArray getPropertyChoices (int index) const override;
    juce::StringArray getAllowedTexts (int index) const override;

    /** The value means nothing to a panel. */
    void setValue (const juce::var& newValue) override      { storeValue (newValue); }

    void moduleHasCome (const Processor&) override;

    /** A copy of the panel's description; void when there is none. Any thread. */
    juce::var getContentData() const;

    /** The arrangement that the user has made in the panel, for the next widget that shows it. Void once the script has described another panel. */
    juce::var getArrangement() const                        { return arrangement.get(); }
    void setArrangement (const juce::var& newArrangement)   { arrangement.set (newArrangement); }

protected:
    void applyProperty (int index, const juce::var& newValue, juce::NotificationType) override;
    void deactivateDefaultProperties() override;

private:
    void setContentData (const juce::var& newData);
    void setMembers (const juce::NamedValueSet&);
    void setLook (const juce::Identifier& member, const juce::var& value);

    VarSlot contentData;        // what a script has passed, or an object that never changes
    VarSlot arrangement;
};

} // namespace orva::ScriptingApi
