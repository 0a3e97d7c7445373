#pragma once

#include "snex/nodes/Statement.h"
#include "snex/runtime/ClassScope.h"

namespace snex::jit::Operations
{

/** Defines variables of a complex type, in a class, a struct or a function.

    In a function they begin with the value of the child: by way of `overloadedAssignOp`, or as a copy, or for a reference as another
    name of it. Without a child they begin with `initValues`, which fit. */
class ComplexTypeDefinition final : public Expression,
                                    public TypeDefinitionBase
{
public:
    ComplexTypeDefinition (const CodeLocation& l, std::vector<NamespacedIdentifier> names, const TypeDescriptor& t)
        : Expression (l), ids (std::move (names)), type (t)
    {
    }

    void accept (NodeVisitor&) override;
    TypeDescriptor getType() const override                         { return type; }
    Statement::Ptr clone() const override;
    juce::Identifier getStatementId() const override                { return "ComplexTypeDefinition"; }
    juce::ValueTree toValueTree() const override;
    std::vector<NamespacedIdentifier> getInstanceIds() const override   { return ids; }

    const std::vector<NamespacedIdentifier> ids;
    const TypeDescriptor type;
    InitialiserList::Ptr initValues;

    /** In a function: one for each name. Set since the pass `bindNames`. */
    std::vector<Variable::Ptr> variables;

    FunctionEntry overloadedAssignOp;

private:
    void work (BaseCompiler&, BaseScope&) override;
    void layOutData (BaseCompiler&, BaseScope&);
    void initialiseData (BaseScope&);
    void initialiseMember (ClassScope&, const NamespacedIdentifier&);
    void checkInitialValue (BaseCompiler&, BaseScope&);
};

/** Defines a struct. The child is its body. */
class ClassStatement final : public Statement
{
public:
    ClassStatement (const CodeLocation&, StructType&, Ptr body);

    void accept (NodeVisitor&) override;
    Ptr clone() const override                                      { return nullptr; }
    juce::Identifier getStatementId() const override                { return "ClassStatement"; }
    juce::ValueTree toValueTree() const override;

    const juce::ReferenceCountedObjectPtr<StructType> structType;

private:
    void processChildren (BaseCompiler&, BaseScope&) override;
    void work (BaseCompiler&, BaseScope&) override;

    std::unique_ptr<ClassScope> classScope;
};

} // namespace snex::jit::Operations
