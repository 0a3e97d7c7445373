#pragma once

#include "snex/nodes/Statement.h"

namespace snex::jit::Operations
{

/** The statements of a class, a struct or a function. */
class SyntaxTree final : public Statement,
                         public ScopeStatementBase
{
public:
    enum TextFormat { Dump, Source };

    SyntaxTree (const CodeLocation& l, const NamespacedIdentifier& namespaceId) : Statement (l), ScopeStatementBase (namespaceId) {}

    juce::String toString (int format) const;

    void accept (NodeVisitor&) override;
    TypeDescriptor getType() const override                         { return returnType; }

    /** As an inlined function. */
    Ptr clone() const override;

    juce::Identifier getStatementId() const override                { return "SyntaxTree"; }
};

/** Statements between braces; a namespace; or the body of a function that stands in the place of a call.

    The latter's value is that of the return statements in it: these go to its end, not to that of the function around it. */
class StatementBlock final : public Expression,
                             public ScopeStatementBase
{
public:
    StatementBlock (const CodeLocation& l, const NamespacedIdentifier& scopePath) : Expression (l), ScopeStatementBase (scopePath) {}

    /** The scope of the statements. In a class that is the one around it. */
    BaseScope& getBlockScope (BaseScope& enclosing);

    void accept (NodeVisitor&) override;
    TypeDescriptor getType() const override                         { return returnType; }
    Statement::Ptr clone() const override;
    juce::Identifier getStatementId() const override                { return isInlinedFunction ? "InlinedFunction" : "StatementBlock"; }

    bool isInlinedFunction = false;

private:
    void processChildren (BaseCompiler&, BaseScope&) override;

    std::unique_ptr<RegisterScope> blockScope;
};

} // namespace snex::jit::Operations
