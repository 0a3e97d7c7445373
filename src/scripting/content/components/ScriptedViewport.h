#pragma once

#include "scripting/content/ScriptComponent.h"

namespace orva::ScriptingApi
{

/** A scrolling area for another control or, with "useList", a list whose value is the index of the selected row. */
class ScriptedViewport : public ScriptComponent
{
public:
    struct Index
    {
        enum { scrollBarThickness = PropertyIndex::numBaseProperties, autoHide, useList, items, fontName, fontSize, fontStyle, alignment };
    };

    ScriptedViewport (Content&, const juce::Identifier& name, int x, int y);

    static juce::Identifier getClassType()                  { return "ScriptedViewport"; }
    juce::Identifier getObjectName() const override         { return getClassType(); }
    juce::StringArray getPropertyChoices (int index) const override;
    void resetValueToDefault() override;
    bool isValueUnknown() const override;

    /** The rows of the list, blank ones included. */
    juce::StringArray getItemList() const;

    juce::Justification getJustification() const;

protected:
    void deactivateDefaultProperties() override;
    std::vector<LinkOverride> getLinkOverrides() const override;
};

} // namespace orva::ScriptingApi
