#include "scripting/engine/debug/DebugInformation.h"

namespace orva
{

DebugInformation::DebugInformation (int rowType, const juce::Identifier& name, const juce::String& ns)
    : type (rowType), id (name), namespaceId (ns)
{
}

juce::String DebugInformation::getTextForName() const
{
    return namespaceId.isEmpty() ? id.toString() : namespaceId + "." + id;
}

void DebugInformation::forwardPrimaryMouseAction (const juce::MouseEvent& event, juce::Component* view)
{
    const auto value = getVariantCopy();

    if (auto* object = dynamic_cast<DebugableObjectBase*> (value.getObject()))
        object->primaryMouseAction (event, view);
    else
        DebugInformationBase::forwardPrimaryMouseAction (event, view);
}

} // namespace orva
