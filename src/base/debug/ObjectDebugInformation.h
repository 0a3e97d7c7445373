#pragma once

#include "base/debug/DebugInformationBase.h"
#include "base/threads/WeakReference.h"

namespace orva
{

/** A row that shows an object for as long as it lives. */
class ObjectDebugInformation : public DebugInformationBase
{
public:
    /** The row takes the object's own type number unless `typeOverride` is 0 or more. */
    explicit ObjectDebugInformation (DebugableObjectBase* objectToShow, int typeOverride = -1);

    int getType() const override;
    juce::String getTextForName() const override;
    juce::String getTextForType() const override;
    juce::String getTextForDataType() const override    { return "unknown"; }
    juce::String getTextForValue() const override;
    juce::String getCodeToInsert() const override;
    juce::AttributedString getDescription() const override;

    DebugableObjectBase* getObject() override               { return object.get(); }
    const DebugableObjectBase* getObject() const override   { return object.get(); }

private:
    const int typeOverride;
    WeakReference<DebugableObjectBase> object;
};

} // namespace orva
