#pragma once

#include "snex/runtime/BaseCompiler.h"
#include "snex/text/CodeLocation.h"
#include "snex/text/Token.h"

namespace snex::jit::Operations
{

class NodeVisitor;
class Expression;

/** A node of a program's syntax tree.

    The compiler walks the whole tree once for each pass. What a node does then is in its work(). */
class Statement : public juce::ReferenceCountedObject
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<Statement>;

    explicit Statement (const CodeLocation& l) : location (l) {}
    ~Statement() override;

    /** Does the compiler's current pass for this node and all below it. */
    void process (BaseCompiler&, BaseScope&);

    /** Calls the visitor's function for this kind of node. */
    virtual void accept (NodeVisitor&) = 0;

    virtual TypeDescriptor getType() const          { return {}; }

    /** A deep copy that finds its variables anew, and keeps its place in the text. Null for what can't be copied. */
    virtual Ptr clone() const = 0;

    /** The kind of node, as dumps name it. */
    virtual juce::Identifier getStatementId() const = 0;

    /** For dumps: the kind, the line, the properties of the kind, the children. */
    virtual juce::ValueTree toValueTree() const;

    /** Whether the value is known now. */
    virtual bool isConstExpr() const                { return false; }

    virtual Expression* asExpression() noexcept     { return nullptr; }

    //==============================================================================
    /** @returns the child */
    template <typename Node>
    Node* addStatement (Node* child, bool addFirst = false)
    {
        insertChild (child, addFirst ? 0 : getNumChildren());
        return child;
    }

    int getNumChildren() const noexcept             { return (int) children.size(); }
    Statement* getChild (int index) const noexcept  { return juce::isPositiveAndBelow (index, children.size()) ? children[(size_t) index].get() : nullptr; }
    Expression* getExpression (int index) const noexcept    { return index < getNumChildren() ? children[(size_t) index]->asExpression() : nullptr; }

    int indexOf (const Statement& child) const noexcept;

    /** Puts another node into this one's place. @returns this one, or null when it has no place */
    Ptr replaceInParent (Ptr replacement);

    /** @returns the old child, or null when there is none */
    Ptr replaceChildStatement (int index, Ptr newChild);

    void swapChildren (int first, int second)       { std::swap (children[(size_t) first], children[(size_t) second]); }

    /** Takes the children behind an index away. */
    std::vector<Ptr> removeChildrenFrom (int index);

    Statement* getParent() const noexcept           { return parent; }

    /** The nearest node of that class, from this one upwards, or null. */
    template <typename Node>
    Node* findParent()
    {
        for (auto* node = this; node != nullptr; node = node->parent)
            if (auto* const found = dynamic_cast<Node*> (node))
                return found;

        return nullptr;
    }

    /** Shows a predicate this node and all below it, until it returns true. A node comes before its children.
        The predicate may replace the node. @returns whether it has returned true */
    bool forEachRecursive (const std::function<bool (Statement&)>& predicate);

    [[noreturn]] void throwError (const juce::String& message) const       { location.throwError (message); }

    /** With the line in front. */
    void logMessage (const BaseCompiler&, int type, const juce::String&) const;

    const CodeLocation location;

protected:
    /** Runs the pass for the children. Override it when they have a scope of their own or need another order. */
    virtual void processChildren (BaseCompiler&, BaseScope&);

    /** The node's own work in the compiler's current pass, after its children. Never called for optimisations. */
    virtual void work (BaseCompiler&, BaseScope&) {}

    /** For `clone`: copies a child that has a value. */
    juce::ReferenceCountedObjectPtr<Expression> cloneExpression (int index) const;

private:
    void insertChild (Ptr, int index);

    Statement* parent = nullptr;
    std::vector<Ptr> children;

    JUCE_DECLARE_NON_COPYABLE (Statement)
};

/** A node with a value. */
class Expression : public Statement
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<Expression>;
    using Statement::Statement;

    Expression* asExpression() noexcept final       { return this; }

    /** Void unless isConstExpr(). */
    virtual TypedValue getConstExprValue() const    { return {}; }

    /** Whether it names something that lies somewhere, so it can be written or referred to. */
    virtual bool isPlace() const                    { return false; }

protected:
    /** Makes an operand a number or a float4. */
    void convertToNumber (BaseCompiler&, int index);

    /** Tells whoever writes the program as C++ what the operator divides by. */
    void noteDivision (BaseCompiler&, Token op, int divisor, Types::TypeId) const;

    /** Puts the value into another scalar type, now if it is known. */
    void castChild (BaseCompiler&, int index, Types::TypeId);

    /** Brings the children from an index on to a common type: to that one, or without one to the last scalar child's. */
    TypeDescriptor checkAndSetType (BaseCompiler&, int firstChild, TypeDescriptor expected);

    /** Converts one child: constants in place, others by a cast. */
    TypeDescriptor setTypeForChild (BaseCompiler&, int index, const TypeDescriptor& expected);
};

/** Base of nodes with a return type and variables of their own: the body of a function, or a block. */
class ScopeStatementBase
{
public:
    explicit ScopeStatementBase (const NamespacedIdentifier& p) : path (p) {}
    virtual ~ScopeStatementBase() = default;

    /** Unknown in blocks that are no function. */
    bool hasReturnType() const noexcept             { return returnType.isComplex() || ! returnType.isDynamic(); }

    TypeDescriptor returnType;
    const NamespacedIdentifier path;
};

/** Base of nodes that name a variable, constant or built-in object. */
class SymbolStatement
{
public:
    virtual ~SymbolStatement() = default;
    virtual SymbolRecord getSymbol() const = 0;
};

/** Base of nodes that define variables of a class or struct. */
class TypeDefinitionBase
{
public:
    virtual ~TypeDefinitionBase() = default;
    virtual std::vector<NamespacedIdentifier> getInstanceIds() const = 0;

protected:
    /** Gives a variable its place in the class. Of two with one name, the second one is the first one: programs run on with that, and editors tell it. */
    static void addToClass (BaseCompiler&, ClassScope&, const SymbolRecord&, const CodeLocation&);
};

} // namespace snex::jit::Operations
