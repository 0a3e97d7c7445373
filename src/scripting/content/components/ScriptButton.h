#pragma once

#include "scripting/content/ScriptComponent.h"
#include "scripting/content/components/ComponentImage.h"

namespace orva::ScriptingApi
{

/** A switch: on for values of 0.5 and more. It may open a popup with a tile of the interface. */
class ScriptButton : public ScriptComponent
{
public:
    struct Index
    {
        enum { filmstripImage = PropertyIndex::numBaseProperties, numStrips, isVertical, scaleFactor, radioGroup, isMomentary };
    };

    ScriptButton (Content&, const juce::Identifier& name, int x, int y);

    static juce::Identifier getClassType()                  { return "ScriptButton"; }
    juce::Identifier getObjectName() const override         { return getClassType(); }
    bool isAutomatable() const override                     { return true; }
    juce::StringArray getPropertyChoices (int index) const override;
    juce::NormalisableRange<double> getTravel() const override     { return { 0.0, 1.0, 1.0 }; }
    void resetValueToDefault() override;
    bool answersOnlyPeople() const override                 { return getPropertyByIndex (Index::isMomentary); }

    /** Of the buttons with the same number one is on. 0 is no group. */
    int getRadioGroup() const                               { return toInt (getPropertyByIndex (Index::radioGroup)); }

    /** Empty for the default look. */
    juce::Image getImage() const                            { return image.get(); }

    /** The content of the popup, and its place relative to the button. Widgets read it when they are made. */
    struct Popup
    {
        juce::var data;
        juce::Rectangle<int> position;
    };

    Popup getPopup() const                                  { return *popup.get(); }

protected:
    void applyProperty (int index, const juce::var& newValue, juce::NotificationType) override;
    void deactivateDefaultProperties() override;

private:
    void setPopupData (const juce::var& data, const juce::var& position);

    ComponentImage image;
    Snapshot<Popup> popup;
};

} // namespace orva::ScriptingApi
