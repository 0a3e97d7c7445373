/*
 * Leads each node to the visitor's function for its kind. A call of accept() through a Statement
 * is virtual and ends up in the node's own class, where `*this` has the exact type and so selects
 * the right overload of visit(): a Loop gets to visit (Loop&). The bodies look alike, but they
 * can't be shared in the base class, because the overload is chosen when the code is compiled.
 */
#include "snex/nodes/NodeVisitor.h"

namespace snex::jit::Operations
{

void Immediate::accept (NodeVisitor& v)                 { v.visit (*this); }
void Noop::accept (NodeVisitor& v)                      { v.visit (*this); }
void VariableReference::accept (NodeVisitor& v)         { v.visit (*this); }
void InlinedArgument::accept (NodeVisitor& v)           { v.visit (*this); }
void InlinedParameter::accept (NodeVisitor& v)          { v.visit (*this); }
void SyntaxTree::accept (NodeVisitor& v)                { v.visit (*this); }
void StatementBlock::accept (NodeVisitor& v)            { v.visit (*this); }
void Assignment::accept (NodeVisitor& v)                { v.visit (*this); }
void BinaryOp::accept (NodeVisitor& v)                  { v.visit (*this); }
void Compare::accept (NodeVisitor& v)                   { v.visit (*this); }
void LogicalNot::accept (NodeVisitor& v)                { v.visit (*this); }
void TernaryOp::accept (NodeVisitor& v)                 { v.visit (*this); }
void Cast::accept (NodeVisitor& v)                      { v.visit (*this); }
void Negation::accept (NodeVisitor& v)                  { v.visit (*this); }
void Increment::accept (NodeVisitor& v)                 { v.visit (*this); }
void DotOperator::accept (NodeVisitor& v)               { v.visit (*this); }
void Subscript::accept (NodeVisitor& v)                 { v.visit (*this); }
void CastedSimd::accept (NodeVisitor& v)                { v.visit (*this); }
void MemoryReference::accept (NodeVisitor& v)           { v.visit (*this); }
void ReturnStatement::accept (NodeVisitor& v)           { v.visit (*this); }
void IfStatement::accept (NodeVisitor& v)               { v.visit (*this); }
void Loop::accept (NodeVisitor& v)                      { v.visit (*this); }
void ControlFlowStatement::accept (NodeVisitor& v)      { v.visit (*this); }
void FunctionCall::accept (NodeVisitor& v)              { v.visit (*this); }
void ComplexTypeDefinition::accept (NodeVisitor& v)     { v.visit (*this); }
// This and the next one end in an empty function unless the visitor overrides it, so visiting them
// may do nothing.
void ClassStatement::accept (NodeVisitor& v)            { v.visit (*this); }
void Function::accept (NodeVisitor& v)                  { v.visit (*this); }

} // namespace snex::jit::Operations
