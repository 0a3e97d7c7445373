#include "scripting/engine/nodes/References.h"
#include "base/debug/ScriptComplaint.h"
#include "scripting/engine/root/RootObject.h"

namespace orva::script
{

juce::var* UnqualifiedName::findInFrames (Scope& scope) const noexcept
{
    for (const auto* level = &scope; level != nullptr; level = level->parent)
        if (level->frame != nullptr)
            if (auto* variable = level->frame->find (name))
                return variable;

    return nullptr;
}

VarSlot* UnqualifiedName::getRootVariable (Scope& scope)
{
    if (auto* known = rootVariable.load (std::memory_order_acquire))
        return known;

    auto* found = scope.root.getVariables().find (name);
    rootVariable.store (found, std::memory_order_release);
    return found;
}

VarSlot* UnqualifiedName::findRootVariable (Scope& scope)
{
    return findInFrames (scope) == nullptr ? getRootVariable (scope) : nullptr;
}

const juce::var& UnqualifiedName::evaluate (Scope& scope, Value& newValue)
{
    if (const auto* variable = findInFrames (scope))
        return *variable;

    if (const auto* variable = getRootVariable (scope))
        return variable->read (newValue.clear());

    if (! isDefinition && ScriptComplaint::isListening())
    {
        scope.root.reportOnce (location, "Nothing is called '" + name + "'", true);
        ScriptComplaint::nameIsTold();
    }

    return newValue.setUndefined();
}

void UnqualifiedName::assign (Scope& scope, const juce::var& value)
{
    if (auto* variable = findInFrames (scope))
        assignPlaced (*variable, value);
    else if (auto* rootSlot = getRootVariable (scope))
        rootSlot->set (value);
    else if (isDefinition)
        scope.root.setProperty (name, value);
    else
        location.throwError ("Unqualified assignments are not supported anymore. Use `var` or `const var` or `reg` for definitions");
}

} // namespace orva::script
