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

} // namespace orva
