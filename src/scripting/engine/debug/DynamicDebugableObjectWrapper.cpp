#include "scripting/engine/debug/DynamicDebugableObjectWrapper.h"
#include "base/variables/SharedProperties.h"

namespace orva
{

void DynamicDebugableObjectWrapper::addNames (juce::Array<juce::Identifier>& names, bool ofMethods) const
{
    for (auto& property : SharedProperties (*object).copy())
        if (property.value.isMethod() == ofMethods)
            names.add (property.name);
}

void DynamicDebugableObjectWrapper::getAllFunctionNames (juce::Array<juce::Identifier>& names) const    { addNames (names, true); }
void DynamicDebugableObjectWrapper::getAllConstantNames (juce::Array<juce::Identifier>& names) const    { addNames (names, false); }

juce::var DynamicDebugableObjectWrapper::getConstantValue (int index) const
{
    return SharedProperties (*object).getValue (index);
}

} // namespace orva
