/*
 * Ties names to variables in the pass bindNames, and the parameters of inlined calls to their
 * arguments. An InlinedArgument declares its parameter as a variable of the scope. A name in the
 * function's body that finds this variable later gives its place to an InlinedParameter, which
 * reads type and value through the argument. The arguments must therefore be bound before the
 * body.
 */
#include "snex/nodes/VariableReference.h"

#include "snex/nodes/Assignment.h"
#include "snex/nodes/Blocks.h"
#include "snex/nodes/Immediate.h"
#include "snex/nodes/Operators.h"

namespace snex::jit::Operations
{

juce::ValueTree VariableReference::toValueTree() const
{
    auto tree = Expression::toValueTree();
    tree.setProperty ("Symbol", symbol.toString(), nullptr);
    return tree;
}

Token VariableReference::getWriteAccessType() const noexcept
{
    // Child 1 is the target: in a += b, a gives plus and b gives eof. Only the direct parent
    // counts, so a variable deeper inside the target is one that is read.
    if (const auto* const assignment = dynamic_cast<const Assignment*> (getParent()); assignment != nullptr && assignment->getChild (1) == this)
        return assignment->assignmentType;

    if (const auto* const increment = dynamic_cast<const Increment*> (getParent()))
        return increment->isDecrement ? Token::minus : Token::plus;

    return Token::eof;
}

void VariableReference::work (BaseCompiler& compiler, BaseScope& scope)
{
    if (compiler.getCurrentPass() == Pass::bindNames && variable == nullptr)
        bind (compiler, scope);
}

void VariableReference::bind (BaseCompiler& compiler, BaseScope& scope)
{
    const auto kind = compiler.handler.getKindOfSymbol (symbol.id);

    // Definitions in a class don't declare anything here and are looked up below like other names.
    if (isLocalDefinition && scope.scopeType != BaseScope::ScopeType::Class)
    {
        auto* const owner = dynamic_cast<RegisterScope*> (scope.getScopeForSymbol (symbol.id));
        variable = owner != nullptr ? owner->declare (symbol, Variable::Home::local) : nullptr;

        if (variable == nullptr)
            throwError (symbol.id.toString() + " is already defined");

        return;
    }

    // A variable found here wins over a built-in object or constant of the same name, as those are
    // tried only without one.
    variable = scope.findVariable (symbol.id);

    if (variable == nullptr && kind == SymbolKind::StaticClass)
    {
        symbol.type = TypeDescriptor (Types::Pointer, true);
        return;
    }

    if (variable == nullptr && kind == SymbolKind::Constant)
    {
        replaceInParent (new Immediate (location, compiler.handler.getConstantOfSymbol (symbol.id)));
        return;
    }

    if (variable == nullptr)
        throwError ((kind == SymbolKind::None ? "Can't find symbol" : "Can't resolve symbol ") + symbol.toString());

    // Searches upwards for the argument that declared this variable. Arguments come first in their
    // block, so the first other child ends the search there. Comparing variables instead of names
    // keeps nested calls with equal parameter names apart.
    if (variable->home == Variable::Home::inlinedParameter)
    {
        for (auto* node = getParent(); node != nullptr; node = node->getParent())
            for (int i = 0; i < node->getNumChildren(); ++i)
                if (auto* const argument = dynamic_cast<InlinedArgument*> (node->getChild (i)); argument == nullptr)
                    break;
                else if (argument->variable == variable)
                    return (void) replaceInParent (new InlinedParameter (location, *argument));
    }

    // getType() answers from the symbol, so it must take over the variable's type.
    symbol = { symbol.id, variable->getType() };

    if (! symbol.resolved)
        throwError ("Use of undefined variable " + symbol.toString());
}

//==============================================================================
InlinedArgument::InlinedArgument (const CodeLocation& l, int index, const SymbolRecord& parameter, Expression::Ptr argument)
    : Expression (l), argumentIndex (index), symbol (parameter)
{
    addStatement (argument.get());
}

Statement::Ptr InlinedArgument::clone() const
{
    juce::ReferenceCountedObjectPtr<InlinedArgument> copy (new InlinedArgument (location, argumentIndex, symbol, cloneExpression (0)));
    // Without this, a copy with a constant argument would pass for a constant although the body
    // writes the parameter. The variable is left out, since the copy declares its own.
    copy->isWritten = isWritten;
    return copy;
}

juce::ValueTree InlinedArgument::toValueTree() const
{
    auto tree = Expression::toValueTree();
    tree.setProperty ("Arg", argumentIndex, nullptr);
    tree.setProperty ("ParameterName", symbol.toString(), nullptr);
    return tree;
}

void InlinedArgument::work (BaseCompiler& compiler, BaseScope& scope)
{
    if (compiler.getCurrentPass() != Pass::bindNames || variable != nullptr)
        return;

    // Runs after the argument's expression is bound, so a name in it can't find its own parameter.
    // The scope must be a RegisterScope, as the cast doesn't check it.
    variable = static_cast<RegisterScope&> (scope).declare (symbol, Variable::Home::inlinedParameter);
    jassert (variable != nullptr);      // parameters have different names
}

//==============================================================================
TypeDescriptor InlinedParameter::getType() const
{
    // The parameter's declared type, which may differ from that of the argument's expression.
    return argument->symbol.type;
}

juce::ValueTree InlinedParameter::toValueTree() const
{
    auto tree = Expression::toValueTree();
    tree.setProperty ("Symbol", argument->symbol.toString(), nullptr);
    return tree;
}

} // namespace snex::jit::Operations
