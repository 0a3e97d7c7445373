#include "snex/runtime/JitExpression.h"

#include "snex/runtime/Compiler.h"

namespace snex
{

JitExpression::JitExpression (const juce::String& expression, jit::DebugHandler* debugHandler)
{
    jit::Compiler compiler (memory);
    obj = jit::JitObject (compiler.compileToFunctionClass ("double get(double input){ return " + expression + ";}"));
    errorMessage = compiler.getCompileResult().getErrorMessage();

    if (errorMessage.isNotEmpty())
        return;

    f = obj.getFunction ("get");
    memory.addDebugHandler (debugHandler);
}

} // namespace snex
