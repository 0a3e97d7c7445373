#include "scripting/engine/api/ApiClass.h"
#include "base/debug/ScriptComplaint.h"

namespace orva
{

ApiClass::ApiClass (int numConstants) : constants (static_cast<size_t> (numConstants)) {}
ApiClass::~ApiClass() = default;

void ApiClass::addConstant (const juce::Identifier& name, const juce::var& value)
{
    if (name.isNull() || numConstantsAdded == getNumConstants())
        return;

    if (findConstant (name) < 0)
        constantPlaces.add (NameIndex::hashOf (name), numConstantsAdded);

    constants[static_cast<size_t> (numConstantsAdded++)] = { name, value };
}

void ApiClass::addFunction (const juce::Identifier& name, size_t numArguments, AnyFunction function, Runs runs)
{
    if (auto& list = functions[numArguments]; list.size() < maxFunctionsPerCount)
        list.push_back ({ name, function, runs });
}

ApiClass::Slot ApiClass::findSlot (const juce::Identifier& name) const noexcept
{
    for (int index = 0; index < maxFunctionsPerCount; ++index)
        for (int numArguments = 0; numArguments <= maxArguments; ++numArguments)
            if (const Slot slot { index, numArguments }; isAt (slot, name))
                return slot;

    return {};
}

juce::var ApiClass::invokeSlot (Slot slot, const juce::var* a)
{
    if (! juce::isPositiveAndNotGreaterThan (slot.numArguments, maxArguments)
         || static_cast<size_t> (slot.index) >= functions[slot.numArguments].size())
        return {};

    using V = const juce::var&;
    const auto function = functions[slot.numArguments][static_cast<size_t> (slot.index)].call;

    switch (slot.numArguments)
    {
        case 0:  return reinterpret_cast<juce::var (*) (ApiClass&)> (function) (*this);
        case 1:  return reinterpret_cast<juce::var (*) (ApiClass&, V)> (function) (*this, a[0]);
        case 2:  return reinterpret_cast<juce::var (*) (ApiClass&, V, V)> (function) (*this, a[0], a[1]);
        case 3:  return reinterpret_cast<juce::var (*) (ApiClass&, V, V, V)> (function) (*this, a[0], a[1], a[2]);
        case 4:  return reinterpret_cast<juce::var (*) (ApiClass&, V, V, V, V)> (function) (*this, a[0], a[1], a[2], a[3]);
        default: return reinterpret_cast<juce::var (*) (ApiClass&, V, V, V, V, V)> (function) (*this, a[0], a[1], a[2], a[3], a[4]);
    }
}

//==============================================================================
int ApiClass::findConstant (const juce::Identifier& name) const noexcept
{
    return constantPlaces.find (NameIndex::hashOf (name), [&] (int i) { return constants[static_cast<size_t> (i)].name == name; });
}

juce::String ApiClass::suggestMember (const juce::Identifier& name) const
{
    if (! ScriptComplaint::isListening())
        return {};

    juce::Array<juce::Identifier> members;
    getAllFunctionNames (members);
    getAllConstantNames (members);
    juce::StringArray names;

    for (const auto& member : members)
        names.add (member.toString());

    return suggestSimilarName (name.toString(), names);
}

juce::String ApiClass::findWrongCall (const juce::Identifier& name, Slot slot, int numArguments) const
{
    if (! slot.exists())
        return "function not found: " + getObjectName() + "." + name + suggestMember (name);

    if (numArguments != slot.numArguments)
        return "argument amount mismatch: " + juce::String (numArguments) + ", Expected: " + juce::String (slot.numArguments) + " (" + getObjectName() + "." + name + ")";

    return {};
}

juce::var ApiClass::getConstantValue (int index) const
{
    return juce::isPositiveAndBelow (index, getNumConstants()) ? constants[static_cast<size_t> (index)].value : juce::var();
}

void ApiClass::getAllFunctionNames (juce::Array<juce::Identifier>& names) const
{
    juce::StringArray sorted;

    for (auto& list : functions)
        for (auto& function : list)
            sorted.add (function.name.toString());

    sorted.sort (false);

    for (auto& name : sorted)
        names.add (name);
}

void ApiClass::getAllConstantNames (juce::Array<juce::Identifier>& names) const
{
    for (auto& constant : constants)
        if (constant.name.isValid())
            names.add (constant.name);
}

} // namespace orva
