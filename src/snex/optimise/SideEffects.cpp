#include "snex/optimise/SideEffects.h"

#include "snex/nodes/NodeVisitor.h"

namespace snex::jit
{

using namespace Operations;

bool hasSideEffects (Statement& statement)
{
    return statement.forEachRecursive ([] (Statement& s)
    {
        // All other functions may change variables, print, or halt the program.
        static const NamespacedIdentifier math ("Math");

        if (const auto* const call = dynamic_cast<FunctionCall*> (&s))
            return ! call->function.id.isChildOf (math);

        return dynamic_cast<Increment*> (&s) != nullptr || dynamic_cast<StatementBlock*> (&s) != nullptr;
    });
}

} // namespace snex::jit
