#include "snex/codegen/CodeGenerator.h"

#include "snex/codegen/AsmRuntime.h"
#include "snex/codegen/FunctionGenerator.h"

namespace snex::jit
{

namespace
{

/** Code that the assembler can't make is an error at the function. */
class AssemblerErrors final : public asmjit::ErrorHandler
{
public:
    explicit AssemblerErrors (const Operations::Function& f) : function (f) {}

    void handleError (asmjit::Error, const char* message, asmjit::BaseEmitter*) override
    {
        function.throwError (message);
    }

private:
    const Operations::Function& function;
};

} // namespace

juce::String generateCode (Operations::Function& function, BaseCompiler& compiler)
{
    auto& runtime = function.functionScope->getRootClassScope().machineCode->runtime->memory;
    asmjit::StringLogger listing;
    AssemblerErrors errors (function);

    asmjit::CodeHolder code;
    code.init (runtime.environment());
    code.setLogger (&listing);
    code.setErrorHandler (&errors);

    asmjit::x86::Compiler assembler (&code);
    FunctionGenerator (function, compiler, assembler).generate();
    assembler.finalize();

    if (const auto error = runtime.add (&function.data.function, &code); error != asmjit::kErrorOk)
        function.throwError (asmjit::DebugUtils::errorAsString (error));

    return juce::String::fromUTF8 (listing.data(), (int) listing.dataSize());
}

} // namespace snex::jit
