/*
 * Checks and binds the statements that steer a function: returns, branches, range loops and their
 * jumps. A loop gets the type and variable of its iterator in the pass `bindNames`, between its
 * container and its body. In `checkTypes`, returns are matched with the function around them,
 * conditions must be ints and jumps find their loop. If text for C++ is wanted, a loop then also
 * remarks on changes to its elements that C++ would treat differently. That depends on
 * `changesElements`, which findChanges must have set while the loop was new.
 */
#include "snex/nodes/ControlFlow.h"

#include "snex/nodes/Assignment.h"
#include "snex/nodes/VariableReference.h"
#include "snex/nodes/Writes.h"
#include "snex/runtime/CppText.h"
#include "snex/types/DynType.h"
#include "snex/types/SpanType.h"

namespace snex::jit::Operations
{

ReturnStatement::ReturnStatement (const CodeLocation& l, Expression::Ptr value) : Expression (l)
{
    if (value != nullptr)
        addStatement (value.get());
}

// Climbs from the statement itself to the first scope that has a return type, so plain blocks in
// between are passed over. The answer depends on where the node hangs at the moment: null if no
// such scope is above it.
ScopeStatementBase* ReturnStatement::findFunction()
{
    for (Statement* node = this; node != nullptr; node = node->getParent())
        if (auto* const scope = dynamic_cast<ScopeStatementBase*> (node); scope != nullptr && scope->hasReturnType())
            return scope;

    return nullptr;
}

// The type is that of the function, not of the value, which may still differ until `checkTypes`
// has matched them.
TypeDescriptor ReturnStatement::getType() const
{
    const auto* const function = const_cast<ReturnStatement*> (this)->findFunction();
    return function != nullptr ? function->returnType : TypeDescriptor();
}

Statement::Ptr ReturnStatement::clone() const
{
    return getNumChildren() == 0 ? new ReturnStatement (location) : new ReturnStatement (location, cloneExpression (0));
}

juce::Identifier ReturnStatement::getStatementId() const
{
    return const_cast<ReturnStatement*> (this)->findInlinedFunction() != nullptr ? "InlinedReturnValue" : "ReturnStatement";
}

juce::ValueTree ReturnStatement::toValueTree() const
{
    auto tree = Expression::toValueTree();
    tree.setProperty ("Type", getType().toString(), nullptr);
    return tree;
}

void ReturnStatement::work (BaseCompiler& compiler, BaseScope&)
{
    if (compiler.getCurrentPass() != Pass::checkTypes)
        return;

    const auto* const function = findFunction();

    if (function == nullptr)
        throwError ("Can't deduce return type.");

    // A bare "return;" counts as void, so in an int function it fails the second test below, while
    // "return 1;" in a void one fails the first.
    const auto valueType = getNumChildren() == 0 ? TypeDescriptor (Types::Void) : getChild (0)->getType();

    if (function->returnType.isVoid() && ! valueType.isVoid())
        throwError ("Can't return a value from a void function.");

    if (! function->returnType.isVoid() && valueType.isVoid())
        throwError ("function must return a value");

    checkAndSetType (compiler, 0, function->returnType);
}

//==============================================================================
IfStatement::IfStatement (const CodeLocation& l, Expression::Ptr condition, Ptr trueBranch, Ptr falseBranch) : Statement (l)
{
    addStatement (condition.get());
    addStatement (trueBranch.get());

    // Without an else there are just two children, and getFalseBranch gives null, which its
    // callers test for.
    if (falseBranch != nullptr)
        addStatement (falseBranch.get());
}

Statement::Ptr IfStatement::clone() const
{
    return new IfStatement (location, cloneExpression (0), getTrueBranch().clone(), getFalseBranch() != nullptr ? getFalseBranch()->clone() : nullptr);
}

void IfStatement::work (BaseCompiler& compiler, BaseScope&)
{
    // Nothing is converted here: a float as the condition is an error, and has to be compared with
    // something first.
    if (compiler.getCurrentPass() == Pass::checkTypes && getCondition().getType().typeId != Types::Integer)
        throwError ("Condition must be boolean expression, as x != 0.0f is");
}

//==============================================================================
Loop::Loop (const CodeLocation& l, const SymbolRecord& i, Expression::Ptr container, juce::ReferenceCountedObjectPtr<StatementBlock> body)
    : Expression (l), iterator (i), isReference (i.type.isRef)
{
    addStatement (container.get());
    addStatement (body.get());
}

Statement::Ptr Loop::clone() const
{
    const auto body = getBody().clone();
    juce::ReferenceCountedObjectPtr<Loop> copy (new Loop (location, iterator, cloneExpression (0), static_cast<StatementBlock*> (body.get())));
    // Taken over rather than found again, since the body may have been optimised by now. The
    // variable and the kind are left out: the clone gets its own in `bindNames`.
    copy->changesElements = changesElements;
    return copy;
}

juce::ValueTree Loop::toValueTree() const
{
    static constexpr const char* kinds[] = { "Undefined", "Span", "Block", "CustomObject" };

    auto tree = Expression::toValueTree();
    tree.setProperty ("LoopType", kinds[(int) kind], nullptr);
    tree.setProperty ("LoadIterator", loadIterator, nullptr);
    tree.setProperty ("Iterator", iterator.toString(), nullptr);
    return tree;
}

void Loop::processChildren (BaseCompiler& compiler, BaseScope& scope)
{
    if (compiler.getCurrentPass() != Pass::bindNames)
        return Expression::processChildren (compiler, scope);

    // The container comes first and in the outer scope: its type decides that of the iterator, and
    // the iterator's name must not be visible in it.
    getContainer().process (compiler, scope);

    if (variable == nullptr)
    {
        setIteratorType();
        // The cast relies on `scope` not being that of a class, which getBlockScope would hand
        // back as it is. The variable must exist before the body is processed, so that names in
        // there can find it.
        variable = static_cast<RegisterScope&> (getBody().getBlockScope (scope)).declare (iterator, Variable::Home::loopIterator);
    }

    getBody().process (compiler, scope);
    // Only now, as needsElement compares the variables to which the references in the body are
    // bound.
    loadIterator = needsElement();
}

/** The element is a copy, whoever asks for one or not, and comes back only at the end of a turn. */
void Loop::work (BaseCompiler& compiler, BaseScope&)
{
    if (compiler.getCurrentPass() != Pass::checkTypes || compiler.cppText == nullptr || ! changesElements)
        return;

    // Two cases differ from C++. Without "&" every change would stay in a copy there. With it,
    // only scalars and float4 matter, since they are written back at the end of a turn; other
    // objects are changed in place.
    const auto name = iterator.id.id.toString();

    if (! isReference)
        compiler.cppText->addRemark (getContainer().location, "in C++, " + name + " would be a copy, and the elements stay as they are: write auto& " + name + ", or change another variable");
    else if (! iterator.type.isComplex() || iterator.type.isFloat4())
        findLostChange (getBody(), false, *compiler.cppText);
}

/** Looks for ways out of the loop behind a change. @returns whether the element may have changed when a statement has come to its end */
bool Loop::findLostChange (Statement& statement, bool hasChanged, CppText& cpp) const
{
    if (const auto* const reference = dynamic_cast<const VariableReference*> (&statement); reference != nullptr && reference->variable == variable)
        return hasChanged || mayBeChanged (*reference);

    // The condition runs before either branch, and both branches start from the state it leaves.
    // One changed path is enough: after "if (x) s = 1.0f;" the element counts as changed.
    if (auto* const branches = dynamic_cast<IfStatement*> (&statement))
    {
        hasChanged = findLostChange (branches->getCondition(), hasChanged, cpp);
        const auto inTrue = findLostChange (branches->getTrueBranch(), hasChanged, cpp);
        const auto inFalse = branches->getFalseBranch() != nullptr ? findLostChange (*branches->getFalseBranch(), hasChanged, cpp) : hasChanged;
        return inTrue || inFalse;
    }

    // Relies on children being in the order in which they run. An assignment has its value before
    // its target, and the value of a return is seen before the return itself.
    for (int i = 0; i < statement.getNumChildren(); ++i)
        hasChanged = findLostChange (*statement.getChild (i), hasChanged, cpp);

    auto* const returnStatement = dynamic_cast<ReturnStatement*> (&statement);
    const auto* const jump = dynamic_cast<const ControlFlowStatement*> (&statement);

    // A return of an inlined function only goes to the end of that block, still within the turn,
    // so the change is not lost.
    if ((returnStatement == nullptr && jump == nullptr) || (returnStatement != nullptr && returnStatement->findInlinedFunction() != nullptr))
        return hasChanged;

    // For "s = 1.0f; break;" the remark appears, for "break" ahead of the change it does not. A
    // break of an inner loop has another `parentLoop`, which ControlFlowStatement::work must have
    // set by now.
    if (hasChanged && (returnStatement != nullptr || (jump->isBreak && jump->parentLoop == this)))
        cpp.addRemark (statement.location, "C++ would keep the new " + iterator.id.id + ", which is lost here: leave the loop before it changes, or in the next turn");

    return false;
}

void Loop::setIteratorType()
{
    const auto container = getContainer().getType();
    TypeDescriptor element;

    if (const auto* const span = container.as<SpanType>())
    {
        kind = LoopKind::Span;
        element = span->elementType;
    }
    else if (const auto* const dyn = container.as<DynType>())
    {
        kind = LoopKind::Dyn;
        element = dyn->elementType;
    }
    else if (container.typeId == Types::Block)
    {
        kind = LoopKind::Block;
        element = Types::Float;
    }
    else
    {
        throwError ("Can't iterate over " + container.toString());
    }

    // With "auto& s" over a span of floats, the iterator becomes a float and keeps its own const
    // and reference flags. A type that was written out has to match the element, without
    // conversion.
    if (iterator.type.isDynamic())
        iterator = { iterator.id, element.withFlags (iterator.type.isConst, iterator.type.isRef) };
    else if (! iterator.type.isSameTypeAs (element))
        throwError (kind == LoopKind::Block ? juce::String ("Illegal iterator type")
                                            : "iterator type mismatch: " + iterator.type.toString() + " expected: " + element.toString());
}

// Looks at the first statement only. "s = 0.0f" makes loading needless; "s += 1.0f" has another
// token, and "s = s * 2.0f" reads the iterator in its value, so both need the old element. When in
// doubt the answer is true, which costs a load but is never wrong.
bool Loop::needsElement()
{
    const auto isIterator = [this] (Statement& s)
    {
        const auto* const reference = dynamic_cast<VariableReference*> (&s);
        return reference != nullptr && reference->variable == variable;
    };

    const auto* const first = dynamic_cast<Assignment*> (getBody().getChild (0));
    return first == nullptr || first->assignmentType != Token::assign || ! isIterator (first->getTarget()) || first->getValue().forEachRecursive (isIterator);
}

void Loop::findChanges()
{
    changesElements = getBody().forEachRecursive ([this] (Statement& s)
    {
        const auto* const reference = dynamic_cast<VariableReference*> (&s);
        // Compares names instead of variables, as `variable` is not set before `bindNames`.
        return reference != nullptr && reference->symbol.id == iterator.id && mayBeChanged (*reference);
    });
}

//==============================================================================
void ControlFlowStatement::work (BaseCompiler& compiler, BaseScope&)
{
    if (compiler.getCurrentPass() != Pass::checkTypes)
        return;

    parentLoop = findParent<Loop>();

    if (parentLoop == nullptr)
        throwError ("a " + getStatementId() + " may only be used within a loop or switch");
}

//==============================================================================
bool alwaysReturns (const Statement& statement)
{
    if (dynamic_cast<const ReturnStatement*> (&statement) != nullptr)
        return true;

    // Only the last statement counts, and an empty block does not return. An inlined block never
    // does: its returns lead to the code behind it.
    if (const auto* const block = dynamic_cast<const StatementBlock*> (&statement))
        return ! block->isInlinedFunction && block->getNumChildren() > 0 && alwaysReturns (*block->getChild (block->getNumChildren() - 1));

    // Without an else, a condition of 0 would go past the branch.
    if (const auto* const branches = dynamic_cast<const IfStatement*> (&statement))
        return branches->getFalseBranch() != nullptr && alwaysReturns (branches->getTrueBranch()) && alwaysReturns (*branches->getFalseBranch());

    // Loops end up here too, even if their body returns, as the container may have no elements.
    return false;
}

} // namespace snex::jit::Operations
