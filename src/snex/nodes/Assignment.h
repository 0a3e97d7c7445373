#pragma once

#include "snex/nodes/Statement.h"

namespace snex::jit::Operations
{

/** Writes a variable, an element or a member. Children: the value, then the target. */
class Assignment final : public Expression,
                         public TypeDefinitionBase
{
public:
    enum class TargetKind
    {
        Variable,
        Reference,          /**< to something that has another name as well */
        Subscript,
        ClassMember,        /**< behind a dot */
        Other
    };

    Assignment (const CodeLocation&, Expression::Ptr target, Token assignmentType, Expression::Ptr value, bool isFirstAssignment);

    Expression& getValue() const noexcept                           { return *getExpression (0); }
    Expression& getTarget() const noexcept                          { return *getExpression (1); }
    TargetKind getTargetKind() const;

    void accept (NodeVisitor&) override;
    TypeDescriptor getType() const override                         { return getTarget().getType(); }
    Statement::Ptr clone() const override;
    juce::Identifier getStatementId() const override                { return "Assignment"; }
    juce::ValueTree toValueTree() const override;
    std::vector<NamespacedIdentifier> getInstanceIds() const override;

    /** Token::assign, or the operator of a compound assignment: Token::plus for "+=". Optimisations may change it. */
    Token assignmentType;

    /** The target is defined here. A reference is bound to the value's place instead of being written. */
    const bool isFirstAssignment;

    /** The assignment operator of the target's type, or an empty function. */
    FunctionEntry overloadedAssignOp;

private:
    void processChildren (BaseCompiler&, BaseScope&) override;
    void work (BaseCompiler&, BaseScope&) override;
    void initialiseMember (BaseScope&);
    void checkTypes (BaseCompiler&);
};

} // namespace snex::jit::Operations
