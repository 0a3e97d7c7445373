#pragma once

#include "snex/nodes/VariableReference.h"
#include "snex/types/SpanType.h"

namespace snex::jit::Operations
{

/** The member of an object. Children: the object, then a VariableReference with the member's name. */
class DotOperator final : public Expression
{
public:
    DotOperator (const CodeLocation&, Expression::Ptr object, Expression::Ptr member);

    Expression& getObject() const noexcept                          { return *getExpression (0); }
    VariableReference& getMember() const noexcept                   { return static_cast<VariableReference&> (*getExpression (1)); }

    void accept (NodeVisitor&) override;
    TypeDescriptor getType() const override                         { return getExpression (1)->getType(); }
    Statement::Ptr clone() const override;
    juce::Identifier getStatementId() const override                { return "Dot"; }

    bool isPlace() const override                                   { return true; }

    /** Where the member lies in the object. Known since the pass `bindNames`. */
    size_t memberOffset = 0;

private:
    void processChildren (BaseCompiler&, BaseScope&) override;
    void findMember (BaseCompiler&, BaseScope&);
};

/** An element. Children: a span or block, then the index.

    The index into a span is a constant within it or a wrap that fits; a wrap may hold a negative number, which counts as if the
    limit were added. The index into a block is any int: outside of it nothing must be read or written. */
class Subscript final : public Expression
{
public:
    enum class Kind { Undefined, Span, Block };

    Subscript (const CodeLocation&, Expression::Ptr object, Expression::Ptr index);

    void accept (NodeVisitor&) override;
    TypeDescriptor getType() const override                         { return elementType; }
    Statement::Ptr clone() const override;
    juce::Identifier getStatementId() const override                { return "Subscript"; }
    juce::ValueTree toValueTree() const override;

    bool isPlace() const override                                   { return true; }

    Kind kind = Kind::Undefined;
    juce::ReferenceCountedObjectPtr<SpanType> spanType;     /**< null for a block */
    TypeDescriptor elementType;

private:
    void work (BaseCompiler&, BaseScope&) override;
    void checkIndex() const;
};

/** A span of floats seen as a span of float4: the same memory. */
class CastedSimd final : public Expression
{
public:
    CastedSimd (const CodeLocation&, Expression::Ptr span);

    void accept (NodeVisitor&) override;
    TypeDescriptor getType() const override                         { return type; }
    Statement::Ptr clone() const override;
    juce::Identifier getStatementId() const override                { return "CastedSimd"; }

    bool isPlace() const override                                   { return true; }

private:
    void work (BaseCompiler&, BaseScope&) override;

    TypeDescriptor type;
};

/** The memory at an offset in an object: a child of a container. Child 0 is the object. */
class MemoryReference final : public Expression
{
public:
    MemoryReference (const CodeLocation&, Expression::Ptr object, const TypeDescriptor&, int offset);

    void accept (NodeVisitor&) override;
    TypeDescriptor getType() const override                         { return type; }
    Statement::Ptr clone() const override;
    juce::Identifier getStatementId() const override                { return "MemoryReference"; }
    juce::ValueTree toValueTree() const override;
    bool isPlace() const override                                   { return true; }

    const TypeDescriptor type;
    const int offset;
};

} // namespace snex::jit::Operations
