/*
 * Answers questions about names and enclosing scopes by walking outwards along `parent`: a scope
 * answers for itself or passes the question on, until the chain ends. Blocks and functions hold
 * their own variables and look there first, so the innermost match wins.
 */
#include "snex/symbols/BaseScope.h"

#include "snex/nodes/Function.h"
#include "snex/runtime/ClassScope.h"
#include "snex/runtime/GlobalScope.h"

namespace snex::jit
{

// The type follows from the depth: below a Class comes a Function, and whatever lies deeper is
// Anonymous.
BaseScope::BaseScope (const NamespacedIdentifier& id, BaseScope* enclosing)
    : scopeId (id), parent (enclosing),
      scopeType (enclosing == nullptr ? ScopeType::Global : (ScopeType) juce::jmin ((int) enclosing->scopeType + 1, (int) ScopeType::Anonymous))
{
}

BaseScope::~BaseScope() = default;

BaseScope* BaseScope::getScopeForSymbol (const NamespacedIdentifier& id)
{
    return parent != nullptr ? parent->getScopeForSymbol (id) : nullptr;
}

Variable* BaseScope::findVariable (const NamespacedIdentifier& id)
{
    return parent != nullptr ? parent->findVariable (id) : nullptr;
}

GlobalScope& BaseScope::getGlobalScope()
{
    return parent != nullptr ? parent->getGlobalScope() : static_cast<GlobalScope&> (*this);
}

// Not for the global scope, which has no parent. The cast relies on the scope right below the
// global one being a class.
ClassScope& BaseScope::getRootClassScope()
{
    jassert (parent != nullptr);
    return parent->scopeType == ScopeType::Global ? static_cast<ClassScope&> (*this) : parent->getRootClassScope();
}

ClassScope& BaseScope::getClassScope()
{
    // Needs a class here or further out, as the parent isn't checked for null.
    return scopeType == ScopeType::Class ? static_cast<ClassScope&> (*this) : parent->getClassScope();
}

FunctionScope* BaseScope::getFunctionScope()
{
    if (scopeType == ScopeType::Function)
        return static_cast<FunctionScope*> (this);

    return parent != nullptr ? parent->getFunctionScope() : nullptr;
}

//==============================================================================
Variable* RegisterScope::declare (const SymbolRecord& symbol, Variable::Home home, size_t position)
{
    return findOwnVariable (symbol.id) != nullptr ? nullptr : variables.add (new Variable (symbol, home, position));
}

BaseScope* RegisterScope::getScopeForSymbol (const NamespacedIdentifier& id)
{
    // The path alone decides, so a block answers even before it has declared the variable.
    return id.isChildOf (scopeId) ? this : BaseScope::getScopeForSymbol (id);
}

Variable* RegisterScope::findVariable (const NamespacedIdentifier& id)
{
    if (auto* const variable = id.isChildOf (scopeId) ? findOwnVariable (id) : nullptr)
        return variable;

    return BaseScope::findVariable (id);
}

// Compares only the last name; findVariable() has checked the path before it asks.
Variable* RegisterScope::findOwnVariable (const NamespacedIdentifier& id) const noexcept
{
    for (auto* const variable : variables)
        if (variable->symbol.id.id == id.id)
            return variable;

    return nullptr;
}

//==============================================================================
FunctionScope::FunctionScope (Operations::Function& f, BaseScope& enclosing)
    : RegisterScope (f.data.id, &enclosing), function (f)
{
    // A function's scope can lie within a block, where the depth alone would make it Anonymous and
    // getFunctionScope() would walk past it.
    scopeType = ScopeType::Function;
}

} // namespace snex::jit
