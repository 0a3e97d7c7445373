#pragma once

#include "snex/nodes/Statement.h"

namespace snex::jit
{

namespace Operations
{

/** A call. Children: the object of a member function, if there is one, and the arguments.

    Scalar arguments have exactly the types of the parameters. Those for references to scalars are variables. */
class FunctionCall final : public Expression
{
public:
    enum class CallType
    {
        Unresolved,
        MemberFunction,             /**< of a complex type */
        ExternalObjectFunction,
        RootFunction,               /**< of the program */
        GlobalFunction,
        ApiFunction,                /**< of a built-in object */
        NativeTypeCall
    };

    /** When the function is named behind a dot, what stands before it is the object. */
    FunctionCall (const CodeLocation&, Expression::Ptr calledOn, const SymbolRecord& function, const std::vector<TemplateParameter>&);

    Expression* getObject() const noexcept                          { return hasObject ? getExpression (0) : nullptr; }
    int getNumArguments() const noexcept                            { return getNumChildren() - (hasObject ? 1 : 0); }
    Expression& getArgument (int index) const noexcept              { return *getExpression (index + (hasObject ? 1 : 0)); }

    /** Looks for the function's code when it is about to be called. Functions above have theirs by then. */
    void findFunctionPointer();

    void accept (NodeVisitor&) override;
    TypeDescriptor getType() const override                         { return function.returnType; }
    Statement::Ptr clone() const override;
    juce::Identifier getStatementId() const override                { return "FunctionCall"; }
    juce::ValueTree toValueTree() const override;

    CallType callType = CallType::Unresolved;

    /** The function that is called. Complete since the pass `checkTypes`. */
    FunctionEntry function;

private:
    void work (BaseCompiler&, BaseScope&) override;
    void findFunctionClass (BaseScope&);
    FunctionClass::Ptr getFunctions() const;
    void chooseFunction (BaseCompiler&, BaseScope&);
    bool inlineCall (BaseCompiler&, BaseScope&, const FunctionEntry&);

    bool hasObject = false;
    FunctionClass::Ptr functionClass;       // without an object
};

} // namespace Operations

/** For an inliner that replaces a call by nodes. It sets `target`. */
struct SyntaxTreeInlineData final : public InlineData
{
    SyntaxTreeInlineData (BaseCompiler& b, Operations::FunctionCall& c) : compiler (b), location (c.location), expression (c) {}

    bool isHighLevel() const noexcept override      { return true; }

    BaseCompiler& compiler;
    const CodeLocation location;
    Operations::FunctionCall& expression;           /**< the call, with its object and its arguments */
    NamespacedIdentifier path;                      /**< of the block around it */
    Operations::Statement::Ptr target;              /**< what takes the call's place. Null leaves the call as it is */
};

/** For an inliner that finds out the type that a call returns. It sets the type in `function`. */
struct ReturnTypeInlineData final : public InlineData
{
    explicit ReturnTypeInlineData (FunctionEntry& f) : function (f) {}

    bool isHighLevel() const noexcept override      { return true; }

    Operations::Expression::Ptr object;
    FunctionEntry& function;
};

} // namespace snex::jit
