/*
 * Runs a single pass over a statement and hands messages to the debug handler. ScopedPass puts the
 * former pass back when executePass() ends, also by an exception, so passes can be nested.
 */
#include "snex/runtime/BaseCompiler.h"

#include "snex/nodes/Statement.h"

namespace snex::jit
{

BaseCompiler::~BaseCompiler() = default;

void BaseCompiler::executePass (Pass pass, BaseScope& scope, Operations::Statement& statement)
{
    const ScopedPass current (*this, pass);

    if (! isOptimisation (pass))
    {
        statement.process (*this, scope);
    }
    else if (hasOptimizationPasses())
    {
        // The passes are reset for each child, so that what they remember of one statement doesn't
        // reach the next.
        for (int i = 0; i < statement.getNumChildren(); ++i)
        {
            for (const auto& p : passes)
                p->reset();

            runOptimizationLoop (scope, *statement.getChild (i), true);
        }
    }
}

void BaseCompiler::logMessage (int type, const juce::String& message) const
{
    // Types 2 and 3 are dropped at any verbosity. isLogging() also covers a handler that is gone.
    if (! isLogging (type) || type == 2 || type == 3)
        return;

    const auto* const prefix = type == Error ? "ERROR: " : type == Warning ? "WARNING: " : type == PassMessage ? "-- " : "";
    debugHandler->logMessage (prefix + message + "\n");
}

} // namespace snex::jit
