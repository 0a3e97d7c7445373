#include "scripting/engine/lang/Breakpoint.h"
#include "scripting/engine/root/RootObject.h"

namespace orva::script
{

Error Breakpoint::toString() const
{
    Error hit;
    hit.charPosition = charPosition;
    hit.line = line;
    hit.column = column;
    hit.locationName = locationName;
    hit.message = "Breakpoint " + juce::String (index + 1) + " was hit";
    return hit;
}

void Breakpoint::addLocalScope (const std::vector<LaneVariable>& parameters, const std::vector<LaneVariable>& locals, const Scope& scope)
{
    if (localScope != nullptr)
        return;

    localScope = new juce::DynamicObject();
    localScope->setProperty ("args", LaneVariable::copyValues (parameters, scope));
    localScope->setProperty ("locals", LaneVariable::copyValues (locals, scope));
}

void Breakpoint::copyLocalScope (RootObject& root)
{
    if (localScope == nullptr)
        return;

    for (auto& variable : localScope->getProperties())
        if (variable.name.toString() != "this")
            root.setProperty (variable.name, variable.value);

    localScope = nullptr;
}

} // namespace orva::script
