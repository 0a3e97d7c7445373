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

/** The instructions as text. asmjit's own logger takes 16 MB for each function. */
class Listing final : public asmjit::Logger
{
public:
    std::string text;

private:
    asmjit::Error _log (const char* data, size_t size) noexcept override
    {
        text.append (data, size != SIZE_MAX ? size : std::strlen (data));
        return asmjit::kErrorOk;
    }
};

} // namespace

juce::String generateCode (Operations::Function& function, BaseCompiler& compiler)
{
    auto& runtime = function.functionScope->getRootClassScope().machineCode->runtime->memory;
    Listing listing;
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

    return juce::String (listing.text);
}

} // namespace snex::jit
