#include "snex/runtime/JitCompiledFunctionClass.h"

namespace snex::jit
{

JitCompiledFunctionClass::JitCompiledFunctionClass (BaseScope& enclosing, const NamespacedIdentifier& id) : classScope (enclosing, id)
{
}

FunctionEntry JitCompiledFunctionClass::getFunction (const NamespacedIdentifier& id) const
{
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
    return juce::isPositiveAndBelow (index, getNumDebugObjects()) ? functionClass->debugEntries[(size_t) index].get() : nullptr;
}

} // namespace snex::jit
