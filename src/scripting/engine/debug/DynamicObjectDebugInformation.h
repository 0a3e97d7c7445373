#pragma once

#include "scripting/engine/debug/DebugInformation.h"
#include "scripting/engine/debug/DynamicDebugableObjectWrapper.h"

namespace orva
{

/** A row for one property of an object, such as a variable of the root. */
class DynamicObjectDebugInformation : public DebugInformation
{
public:
    DynamicObjectDebugInformation (int rowType, juce::DynamicObject::Ptr owner, const juce::Identifier& property)
        : DebugInformation (rowType, property), object (owner) {}

    juce::var getVariantCopy() const override;
    juce::String getTextForType() const override;
    juce::String getTextForValue() const override;

    /** A view of the property's own properties, valid until the next call. */
    DebugableObjectBase* getObject() override;

private:
    const juce::DynamicObject::Ptr object;
    std::unique_ptr<DynamicDebugableObjectWrapper> wrapper;
};

} // namespace orva
