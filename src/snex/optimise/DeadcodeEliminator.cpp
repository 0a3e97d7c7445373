#include "snex/optimise/DeadcodeEliminator.h"

#include "snex/nodes/NodeVisitor.h"
#include "snex/optimise/SideEffects.h"

namespace snex::jit
{

using namespace Operations;

bool DeadcodeEliminator::processStatementInternal (BaseCompiler& compiler, BaseScope&, Statement& statement)
{
    if (compiler.getCurrentPass() != Pass::optimise2)
        return false;

    if (dynamic_cast<Immediate*> (&statement) != nullptr)
        return dynamic_cast<ScopeStatementBase*> (statement.getParent()) != nullptr && statement.replaceInParent (new Noop (statement.location)) != nullptr;

    auto* const assignment = dynamic_cast<Assignment*> (&statement);
    const auto* const target = assignment != nullptr ? dynamic_cast<VariableReference*> (&assignment->getTarget()) : nullptr;

    if (target == nullptr || ! assignment->isFirstAssignment || target->variable->home != Variable::Home::local)
        return false;

    // Its scope knows the variable, and so does each reference.
    constexpr int numOwnersOfUnused = 2;

    if (target->variable->getReferenceCount() > numOwnersOfUnused || target->getType().isRef || hasSideEffects (assignment->getValue()))
        return false;

    compiler.logMessage (BaseCompiler::Warning, "Unused variable " + target->symbol.toString());
    return statement.replaceInParent (new Noop (statement.location)) != nullptr;
}

} // namespace snex::jit
