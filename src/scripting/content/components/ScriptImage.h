#pragma once

#include "base/interface/MouseCallbackLevels.h"
#include "scripting/content/ScriptComponent.h"
#include "scripting/content/components/ComponentImage.h"

namespace orva::ScriptingApi
{

/** A picture of the instrument's image pool, which may report the mouse and offer a menu. */
class ScriptImage : public ScriptComponent
{
public:
    struct Index
    {
        enum { alpha = PropertyIndex::numBaseProperties, fileName, offset, scale, allowCallbacks, popupMenuItems, popupOnRightClick };
    };

    ScriptImage (Content&, const juce::Identifier& name, int x, int y);

    static juce::Identifier getClassType()                  { return "ScriptImage"; }
    juce::Identifier getObjectName() const override         { return getClassType(); }
    bool answersOnlyPeople() const override                 { return ! getPropertyByIndex (PropertyIndex::saveInPreset); }
    std::optional<int> getMovingPart (const juce::var& mouseEvent) const override;
    juce::String getValueAsText() const override            { return getPropertyByIndex (Index::fileName).toString(); }
    juce::StringArray getPropertyChoices (int index) const override;

    /** A placeholder when there is no picture. */
    juce::Image getImage() const;

    juce::StringArray getPopupMenuItems() const;

protected:
    void applyProperty (int index, const juce::var& newValue, juce::NotificationType) override;
    void deactivateDefaultProperties() override;

private:
    void setImageFile (const juce::String& fileName, bool forceUseRealFile);
    void setAlpha (Within<0, 1, float> newAlpha);

    ComponentImage image;
};

} // namespace orva::ScriptingApi
