#pragma once

#include "base/debug/DebugInformationBase.h"

namespace orva
{

/** A row that shows a value of the script. A click on it goes to the object in the value. */
class DebugInformation : public DebugInformationBase
{
public:
    /** `namespaceId` is empty for the root namespace. */
    DebugInformation (int rowType, const juce::Identifier& name, const juce::String& namespaceId = {});

    virtual juce::var getVariantCopy() const = 0;

    int getType() const override                            { return type; }
    juce::String getTextForName() const override;
    juce::String getTextForType() const override            { return DebugableObjectBase::getVarTypeName (getVariantCopy()); }
    juce::String getTextForDataType() const override        { return DebugableObjectBase::getVarTypeName (getVariantCopy()); }
    juce::String getTextForValue() const override           { return DebugableObjectBase::getTextForValue (getVariantCopy()); }
    juce::String getCodeToInsert() const override           { return getTextForName(); }
    juce::AttributedString getDescription() const override  { return {}; }

    void forwardPrimaryMouseAction (const juce::MouseEvent&, juce::Component*) override;
    void forwardSecondaryMouseAction (const juce::MouseEvent&, juce::Component*) override {}

protected:
    const int type;
    const juce::Identifier id;
    const juce::String namespaceId;
};

} // namespace orva
