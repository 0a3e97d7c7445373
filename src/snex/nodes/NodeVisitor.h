/*
 * Declares the interface for code that treats each kind of node differently, without a chain of
 * casts. Node and visitor find each other through accept(), which calls the overload for the
 * node's class.
 */
#pragma once

#include "snex/nodes/Access.h"
#include "snex/nodes/Assignment.h"
#include "snex/nodes/ControlFlow.h"
#include "snex/nodes/Definitions.h"
#include "snex/nodes/Function.h"
#include "snex/nodes/FunctionCall.h"
#include "snex/nodes/Immediate.h"
#include "snex/nodes/Operators.h"
#include "snex/nodes/VariableReference.h"

namespace snex::jit::Operations
{

/** Has a function for each kind of node that the body of a function can hold, see Statement::accept. */
class NodeVisitor
{
public:
    virtual ~NodeVisitor() = default;

    // Pure, so that a new kind of node can't be forgotten: a visitor that lacks a function for it
    // can't be instantiated.
    virtual void visit (Immediate&) = 0;
    virtual void visit (Noop&) = 0;
    virtual void visit (VariableReference&) = 0;
    virtual void visit (InlinedArgument&) = 0;
    virtual void visit (InlinedParameter&) = 0;
    virtual void visit (SyntaxTree&) = 0;
    virtual void visit (StatementBlock&) = 0;
    virtual void visit (Assignment&) = 0;
    virtual void visit (BinaryOp&) = 0;
    virtual void visit (Compare&) = 0;
    virtual void visit (LogicalNot&) = 0;
    virtual void visit (TernaryOp&) = 0;
    virtual void visit (Cast&) = 0;
    virtual void visit (Negation&) = 0;
    virtual void visit (Increment&) = 0;
    virtual void visit (DotOperator&) = 0;
    virtual void visit (Subscript&) = 0;
    virtual void visit (CastedSimd&) = 0;
    virtual void visit (MemoryReference&) = 0;
    virtual void visit (ReturnStatement&) = 0;
    virtual void visit (IfStatement&) = 0;
    virtual void visit (Loop&) = 0;
    virtual void visit (ControlFlowStatement&) = 0;
    virtual void visit (FunctionCall&) = 0;
    virtual void visit (ComplexTypeDefinition&) = 0;

    // Only classes have these.
    virtual void visit (ClassStatement&) {}
    // Empty and not pure, so a visitor that only walks through bodies needn't mention it.
    virtual void visit (Function&) {}
};

} // namespace snex::jit::Operations
