#pragma once

#include "base/debug/ManualDebugObject.h"

namespace orva
{

/** Help for the parameter of a paint routine. */
class ManualGraphicsObject : public ManualDebugObject
{
public:
    juce::Identifier getObjectName() const override         { static const juce::Identifier id ("Graphics"); return id; }
    juce::Identifier getInstanceName() const override       { static const juce::Identifier id ("g"); return id; }
};

/** Help for the parameter of a panel's mouse callback. */
class ManualEventObject : public ManualDebugObject
{
public:
    juce::Identifier getObjectName() const override         { static const juce::Identifier id ("event"); return id; }
    int getTypeNumber() const override                      { return 2; }
    void getAllConstantNames (juce::Array<juce::Identifier>&) const override;
    std::unique_ptr<DebugInformationBase> getDebugInformationForProperty (const juce::Identifier&) override;
};

} // namespace orva
