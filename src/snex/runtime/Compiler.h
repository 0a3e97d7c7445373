#pragma once

#include "snex/nodes/Blocks.h"
#include "snex/runtime/CompilerWarning.h"
#include "snex/runtime/JitCompiledFunctionClass.h"

namespace snex::jit
{

/** Makes machine code of a program's text. Use one for each compile. */
class Compiler
{
public:
    explicit Compiler (GlobalScope&);
    ~Compiler();

    /** Gets what the compiler has to tell, and what the program prints. */
    void setDebugHandler (DebugHandler*);

    /** Never null. After an error nothing of it may be called. */
    JitCompiledFunctionClass::Ptr compileToFunctionClass (const juce::String& code);

    /** Finds the places as well where C++ would compute something else. The debug handler gets them as warnings. */
    JitCompiledFunctionClass::Ptr compileToFunctionClass (const juce::String& code, std::vector<CompilerWarning>&);

    /** The program as C++ has to read it to do the same, or nothing after an error. The scope may have the pass "ConstantFolding", which decides
        about the types of constants, and no others.

        Left as they are: comparisons with what isn't a number, logical operators of numbers other than 0 and 1, and loops whose present element
        is changed by another name. */
    juce::String writeAsCpp (const juce::String& code);

    /** "Line 3: ..." after an error. */
    const juce::Result& getCompileResult() const noexcept       { return result; }

    /** The listing of all functions. */
    const juce::String& getAssemblyCode() const noexcept        { return compiler.assembly; }

    /** The program as its last pass has left it, for tools, or null. */
    Operations::SyntaxTree* getSyntaxTree() const noexcept      { return syntaxTree.get(); }

    /** Register types of your own here before you compile programs that use them. */
    NamespaceHandler& getNamespaceHandler() noexcept            { return handler; }

private:
    void compile (const juce::String& code, ClassScope&);

    NamespaceHandler handler;
    BaseCompiler compiler;
    juce::ReferenceCountedObjectPtr<Operations::SyntaxTree> syntaxTree;
    juce::Result result = juce::Result::ok();

    JUCE_DECLARE_NON_COPYABLE (Compiler)
};

} // namespace snex::jit
