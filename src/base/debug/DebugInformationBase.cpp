#include "base/debug/DebugInformationBase.h"

namespace orva
{

juce::String DebugInformationBase::getCategory() const
{
    auto* object = getObject();
    return object != nullptr ? object->getCategory() : juce::String();
}

DebugableObjectBase::Location DebugInformationBase::getLocation() const
{
    auto* object = getObject();
    return object != nullptr ? object->getLocation() : DebugableObjectBase::Location();
}

void DebugInformationBase::forwardPrimaryMouseAction (const juce::MouseEvent& e, juce::Component* view)
{
    if (auto* object = getObject())
        object->primaryMouseAction (e, view);
}

void DebugInformationBase::forwardSecondaryMouseAction (const juce::MouseEvent& e, juce::Component* view)
{
    if (auto* object = getObject())
        object->secondaryMouseAction (e, view);
}

} // namespace orva
