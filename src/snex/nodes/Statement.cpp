/*
 * Keeps the syntax tree linked and walks it once for each compiler pass. In ordinary passes a
 * node's children go first and its own work() follows, while in optimisation passes the compiler
 * gets the node instead. Nodes own their children through counted pointers but know their parent
 * by a plain one, so whatever moves a child must keep both in step. The functions of Expression
 * bring operands to a common type by replacing them with casts or converted constants.
 */
#include "snex/nodes/Statement.h"

#include "snex/nodes/Immediate.h"
#include "snex/nodes/Operators.h"
#include "snex/runtime/CppText.h"

namespace snex::jit::Operations
{

// A child can outlive this node through another pointer and must not keep a dead parent. One that
// another node has taken over already has its new parent, hence the comparison.
Statement::~Statement()
{
    for (const auto& child : children)
        if (child->parent == this)
            child->parent = nullptr;
}

void Statement::process (BaseCompiler& compiler, BaseScope& scope)
{
    // The work below may replace this node in its parent and drop the last reference to it while
    // this function still reads its members.
    const Ptr keepAlive (this);

    if (! isOptimisation (compiler.getCurrentPass()))
    {
        processChildren (compiler, scope);
        work (compiler, scope);
        return;
    }

    // Each pass visits the nodes in one order only. Both orders at every level would double the work with each level of a long sum.
    const auto childrenFirst = compiler.isOptimisingChildrenFirst();

    if (childrenFirst)
        processChildren (compiler, scope);

    // A root has no parent and is not optimised itself. A replaced node loses its parent, so the
    // second test below keeps the walk out of its children.
    if (parent != nullptr)
        compiler.optimise (scope, *this);

    // What has taken this node's place is looked at in the next round.
    if (! childrenFirst && parent != nullptr)
        processChildren (compiler, scope);
}

void Statement::processChildren (BaseCompiler& compiler, BaseScope& scope)
{
    // By index, since children may replace themselves meanwhile.
    for (int i = 0; i < getNumChildren(); ++i)
        getChild (i)->process (compiler, scope);
}

juce::ValueTree Statement::toValueTree() const
{
    juce::ValueTree tree (getStatementId());
    tree.setProperty ("Line", location.getLineNumber(), nullptr);

    for (const auto& child : children)
        tree.appendChild (child->toValueTree(), nullptr);

    return tree;
}

//==============================================================================
void Statement::insertChild (Ptr child, int index)
{
    child->parent = this;
    children.insert (children.begin() + index, std::move (child));
}

// Compares addresses. With -1, replaceChildStatement finds no child and returns null.
int Statement::indexOf (const Statement& child) const noexcept
{
    const auto found = std::find (children.begin(), children.end(), &child);
    return found != children.end() ? (int) (found - children.begin()) : -1;
}

Statement::Ptr Statement::replaceInParent (Ptr replacement)
{
    return parent != nullptr ? parent->replaceChildStatement (parent->indexOf (*this), std::move (replacement)) : nullptr;
}

Statement::Ptr Statement::replaceChildStatement (int index, Ptr newChild)
{
    if (getChild (index) == nullptr)
        return nullptr;

    auto oldChild = std::exchange (children[(size_t) index], newChild);

    // The new child may be what the old one has just given away.
    if (oldChild->parent == this)
        oldChild->parent = nullptr;

    // Comes after the reset above, so a node that replaces itself still ends up with a parent.
    newChild->parent = this;
    return oldChild;
}

// The child at the index goes too: index 1 of three children returns the second and third. The
// index may equal the number of children, which returns nothing, but must not exceed it.
std::vector<Statement::Ptr> Statement::removeChildrenFrom (int index)
{
    const auto start = children.begin() + index;
    std::vector<Ptr> removed (start, children.end());
    children.erase (start, children.end());

    for (const auto& child : removed)
        child->parent = nullptr;

    return removed;
}

bool Statement::forEachRecursive (const std::function<bool (Statement&)>& predicate)
{
    // If the predicate replaces this node, the walk goes on with the old node's children, not with
    // those of the replacement.
    const Ptr keepAlive (this);

    if (predicate (*this))
        return true;

    for (int i = 0; i < getNumChildren(); ++i)
        if (getChild (i)->forEachRecursive (predicate))
            return true;

    return false;
}

Expression::Ptr Statement::cloneExpression (int index) const
{
    // Needs a valid index and a child whose clone() is not null.
    return children[(size_t) index]->clone()->asExpression();
}

void Statement::logMessage (const BaseCompiler& compiler, int type, const juce::String& message) const
{
    if (compiler.isLogging (type))
        compiler.logMessage (type, "Line " + juce::String (location.getLineNumber()) + ": " + message);
}

//==============================================================================
TypeDescriptor Expression::checkAndSetType (BaseCompiler& compiler, int firstChild, TypeDescriptor expected)
{
    // The loop doesn't stop at the first match, so the last scalar child decides: int, double,
    // float gives float. With objects only, the type stays open, and setTypeForChild returns the
    // first child's type for the next one to match.
    if (! expected.isDefinite())
        for (int i = firstChild; i < getNumChildren(); ++i)
            if (const auto type = getChild (i)->getType(); ! type.isComplex())
                expected = type;

    for (int i = firstChild; i < getNumChildren(); ++i)
        expected = setTypeForChild (compiler, i, expected);

    return expected;
}

TypeDescriptor Expression::setTypeForChild (BaseCompiler& compiler, int index, const TypeDescriptor& expected)
{
    const auto type = getChild (index)->getType();

    if (! expected.isDefinite())
        return type;

    if (type.isSameTypeAs (expected))
        return expected;

    // Numbers become other numbers. The type of an object knows what it can become, and whatever else takes nothing but its own.
    const auto isPossible = expected.isComplex() ? expected.complexType->acceptsCastFrom (type.typeId, type.complexType.get())
                          : type.isComplex()     ? type.complexType->allowsCastTo (expected.typeId, nullptr)
                                                 : Types::isNumber (type.typeId) && Types::isNumber (expected.typeId);

    if (! isPossible)
        throwError ("Can't cast " + type.toString() + " to " + expected.toString());

    // Beside the warnings about C++, a message for every cast would be noise.
    if (compiler.cppText == nullptr)
        logMessage (compiler, BaseCompiler::Warning, "Implicit cast, possible lost of data");

    castChild (compiler, index, expected.typeId);
    return expected;
}

void Expression::noteDivision (BaseCompiler& compiler, Token op, int divisor, Types::TypeId type) const
{
    if (compiler.cppText == nullptr || ! (op == Token::modulo || (op == Token::divide && type == Types::Integer)))
        return;

    // Constants other than 0 need no note: of a / 4, a / b and a / 0, only the last two are
    // recorded.
    if (const auto& number = *getExpression (divisor); ! number.isConstExpr() || number.getConstExprValue().toInt() == 0)
        compiler.cppText->addDivisor (*this, divisor, op);

    // C++ has no remainder of other numbers.
    if (type != Types::Integer)
        for (int i = 0; i < getNumChildren(); ++i)
            compiler.cppText->addCast (*this, i, Types::Integer);
}

void Expression::castChild (BaseCompiler& compiler, int index, Types::TypeId type)
{
    const Ptr child (getExpression (index));

    if (compiler.cppText != nullptr && CppText::getCommonType (type, child->getType().typeId) != type)
        compiler.cppText->addCast (*this, index, type);

    // A known value is converted at once and leaves no Cast behind: the int constant 2 wanted as
    // float becomes an Immediate of 2.0.
    if (child->isConstExpr())
        replaceChildStatement (index, new Immediate (child->location, child->getConstExprValue().convertedTo (type)));
    else
        replaceChildStatement (index, new Cast (child->location, child, type));
}

// An object must allow a cast to int here. Anything else that is neither a number nor a float4
// ends in the error of setTypeForChild.
void Expression::convertToNumber (BaseCompiler& compiler, int index)
{
    if (const auto type = getChild (index)->getType(); ! Types::isNumber (type.typeId) && ! type.isFloat4())
        setTypeForChild (compiler, index, Types::Integer);
}

} // namespace snex::jit::Operations
