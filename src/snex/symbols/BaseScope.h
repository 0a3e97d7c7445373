#pragma once

#include "base/threads/WeakReference.h"
#include "snex/symbols/Variable.h"

namespace snex::jit
{

class ClassScope;
class FunctionScope;
class GlobalScope;

/** A scope around a piece of code: a block, a function, a class, and everything around it. */
class BaseScope
{
public:
    /** How deep it lies. */
    enum class ScopeType { Global, Class, Function, Anonymous };

    BaseScope (const NamespacedIdentifier& id, BaseScope* enclosing);
    virtual ~BaseScope();

    /** The innermost scope from here upwards that can hold variables of that name, or null.

        The copies of an inlined function have the same names, so the search never goes down. */
    virtual BaseScope* getScopeForSymbol (const NamespacedIdentifier&);

    /** The variable that the name means here, or null. */
    virtual Variable* findVariable (const NamespacedIdentifier&);

    GlobalScope& getGlobalScope();
    ClassScope& getRootClassScope();        /**< the outermost class */
    ClassScope& getClassScope();            /**< the innermost one: the root's, or that of a struct */
    FunctionScope* getFunctionScope();      /**< the enclosing function, or null */

    const NamespacedIdentifier scopeId;
    BaseScope* const parent;
    ScopeType scopeType;

private:
    ORVA_WEAK_REFERENCEABLE
    JUCE_DECLARE_NON_COPYABLE (BaseScope)
};

/** A block of statements with variables of its own. */
class RegisterScope : public BaseScope
{
public:
    using BaseScope::BaseScope;

    /** Makes a variable. @returns null when there is one of that name */
    Variable* declare (const SymbolRecord&, Variable::Home, size_t position = 0);

    BaseScope* getScopeForSymbol (const NamespacedIdentifier&) override;
    Variable* findVariable (const NamespacedIdentifier&) override;

private:
    Variable* findOwnVariable (const NamespacedIdentifier&) const noexcept;

    juce::ReferenceCountedArray<Variable> variables;
};

namespace Operations { class Function; }

/** The body of a function, with its parameters. */
class FunctionScope final : public RegisterScope
{
public:
    FunctionScope (Operations::Function&, BaseScope& enclosing);

    Operations::Function& function;
};

} // namespace snex::jit
