/*
 * Gives access to a compiled class: its functions by name, and the rows and objects for debugging.
 * JitCompiledFunctionClass hands out copies of its function entries. JitObject forwards to it and
 * may be empty: without a function class it returns an empty entry, no rows, and as a debug object
 * whatever its base class finds.
 */
#include "snex/runtime/JitCompiledFunctionClass.h"

#include "snex/runtime/GlobalScope.h"

namespace snex::jit
{

JitCompiledFunctionClass::JitCompiledFunctionClass (BaseScope& enclosing, const NamespacedIdentifier& id) : classScope (enclosing, id)
{
}

FunctionEntry JitCompiledFunctionClass::getFunction (const NamespacedIdentifier& id) const
{
    // The search uses id.id alone and drops the rest of the id. Of several functions with equal
    // ids the first one is returned.
    const NamespacedIdentifier name (id.id);

    for (const auto& function : getData().functions)
        if (function->id == name)
            return *function;

    return {};
}

std::vector<FunctionEntry> JitCompiledFunctionClass::getFunctions() const
{
    std::vector<FunctionEntry> result;

    for (const auto& function : getData().functions)
        result.push_back (*function);

    return result;
}

//==============================================================================
FunctionEntry JitObject::getFunction (const juce::Identifier& name) const
{
    return functionClass != nullptr ? functionClass->getFunction (NamespacedIdentifier (name)) : FunctionEntry();
}

int JitObject::getNumDebugObjects() const
{
    return functionClass != nullptr ? (int) functionClass->debugEntries.size() : 0;
}

orva::DebugInformationBase* JitObject::getDebugInformation (int index)
{
    // Without a function class the number is 0, so the check of the index also protects the
    // pointer.
    return juce::isPositiveAndBelow (index, getNumDebugObjects()) ? functionClass->debugEntries[(size_t) index].get() : nullptr;
}

orva::DebugableObjectBase* JitObject::getDebugObject (const juce::String& token)
{
    // An object that the base class finds hides a built-in one of the same name. An empty token
    // ends here, as a juce::Identifier must not be empty.
    if (auto* object = ApiProviderBase::getDebugObject (token); object != nullptr || functionClass == nullptr || token.isEmpty())
        return object;

    return functionClass->classScope.getGlobalScope().findObjectClass (NamespacedIdentifier (juce::Identifier (token)));
}

void JitObject::getColourAndLetterForType (int type, juce::Colour& colour, char& letter)
{
    struct Badge { int type; char letter; juce::uint32 colour; };

    static constexpr Badge badges[]
    {
        { Types::Void, 'v', 0xffffffff }, { Types::Float, 'f', 0xff7559a4 }, { Types::Double, 'd', 0xff7559a4 }, { Types::Block, 'b', 0xff7559a4 },
        { Types::Integer, 'i', 0xffbe952c }, { Types::Pointer, 'p', 0xff00ffff }, { 9000, 'F', 0xff1e90ff }, { 9001, 'A', 0xff00ffff },
        { 9002, 'T', 0xffffffb3 }, { 9003, 'C', 0xffffebcd }, { 9004, 'T', 0xffffffff }
    };

    for (const auto& badge : badges)
    {
        if (badge.type == type)
        {
            letter = badge.letter;
            colour = juce::Colour (badge.colour);
            return;
        }
    }

    // A type that isn't in the table gets a "u" if it lies below Types::Dynamic. Otherwise colour
    // and letter stay untouched, so the caller has to set both before the call.
    if (type < Types::Dynamic)
    {
        letter = 'u';
        colour = juce::Colours::transparentBlack;
    }
}

} // namespace snex::jit
