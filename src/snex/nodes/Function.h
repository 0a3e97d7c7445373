#pragma once

#include "snex/nodes/Blocks.h"
#include "snex/types/StructType.h"

namespace snex::jit::Operations
{

/** Defines a function. Its body is parsed in a pass of its own, and compiled in the next one. */
class Function final : public Statement
{
public:
    using Statement::Statement;

    /** Whether it works on an object, whose address then follows that of the class data. */
    bool isMemberFunction() const noexcept                          { return structType != nullptr; }

    void accept (NodeVisitor&) override;
    TypeDescriptor getType() const override                         { return data.returnType; }
    Ptr clone() const override                                      { return nullptr; }
    juce::Identifier getStatementId() const override                { return "Function"; }
    juce::ValueTree toValueTree() const override;

    /** The name, the types and, when it is compiled, where its code is. */
    FunctionEntry data;

    /** Where the body begins. */
    CodeLocation code;

    /** The struct that it belongs to, or null. */
    StructType* structType = nullptr;

    std::unique_ptr<FunctionScope> functionScope;

    /** The arguments, in their order. */
    std::vector<Variable::Ptr> parameters;

    juce::ReferenceCountedObjectPtr<SyntaxTree> statements;

private:
    void work (BaseCompiler&, BaseScope&) override;
    void parse (BaseCompiler&, BaseScope&);
    void compile (BaseCompiler&);
    FunctionEntry& registerAt (ClassScope&) const;
    void checkSize() const;

    FunctionEntry* record = nullptr;        // what the class or struct keeps of it
};

} // namespace snex::jit::Operations
