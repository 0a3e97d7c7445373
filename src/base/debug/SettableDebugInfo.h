#pragma once

#include "base/debug/DebugInformationBase.h"

namespace orva
{

/** A row without an object: its creator writes the texts. */
class SettableDebugInfo : public DebugInformationBase
{
public:
    int getType() const override                            { return type; }
    juce::String getTextForName() const override            { return name; }
    juce::String getTextForType() const override            { return typeValue; }
    juce::String getTextForDataType() const override        { return dataType; }
    juce::String getTextForValue() const override           { return value; }
    juce::String getCodeToInsert() const override           { return codeToInsert; }
    juce::String getCategory() const override               { return category; }
    juce::AttributedString getDescription() const override  { return description; }

    int type = 0;
    juce::String name, typeValue, dataType, value, codeToInsert, category;
    juce::AttributedString description;
};

} // namespace orva
