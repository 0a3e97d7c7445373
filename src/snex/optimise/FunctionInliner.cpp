#include "snex/optimise/FunctionInliner.h"

#include "snex/nodes/ControlFlow.h"
#include "snex/parse/BlockParser.h"

namespace snex::jit
{

using namespace Operations;

bool FunctionInliner::processStatementInternal (BaseCompiler& compiler, BaseScope&, Statement& statement)
{
    auto* const branches = dynamic_cast<IfStatement*> (&statement);
    auto* const parent = statement.getParent();
    auto* const scope = dynamic_cast<ScopeStatementBase*> (parent);

    // Only a list of statements has any that follow. The children of other nodes mean something else.
    if (branches == nullptr || scope == nullptr || branches->getFalseBranch() != nullptr || ! alwaysReturns (branches->getTrueBranch()))
        return false;

    const auto index = parent->indexOf (statement);
    int depth = 0;

    for (const auto* node = parent; node != nullptr; node = node->getParent())
        ++depth;

    if (constexpr int maxDepth = 100; index + 1 == parent->getNumChildren() || depth > maxDepth)
        return false;

    const auto location = parent->getChild (index + 1)->location;
    auto* const block = branches->addStatement (new StatementBlock (location, makeAnonymousScopeId (location, scope->path, compiler.handler)));

    for (const auto& moved : parent->removeChildrenFrom (index + 1))
        block->addStatement (moved.get());

    return true;
}

} // namespace snex::jit
