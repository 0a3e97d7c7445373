/*
 * Prints, copies and scopes the statement lists that make up classes, functions and braces. Copies
 * go child by child through cloneBlock, and a SyntaxTree comes back as a StatementBlock marked as
 * inlined, ready to stand in the place of a call. During a pass, a StatementBlock hands its
 * children the scope from getBlockScope instead of the one it was given.
 */
#include "snex/nodes/Blocks.h"

namespace snex::jit::Operations
{

namespace
{

void appendTreeAsText (juce::String& text, const juce::ValueTree& tree, int depth)
{
    const int line = tree["Line"];
    text << (line < 10 ? "0" : "") << line << " " << juce::String::repeatedString ("-", depth + 1) << tree.getType() << ": ";

    for (int i = 0; i < tree.getNumProperties(); ++i)
        if (const auto name = tree.getPropertyName (i); name != juce::Identifier ("Line"))
            text << name << "=" << tree[name].toString() << (i < tree.getNumProperties() - 1 ? ", " : "");

    text << "\n";

    for (const auto& child : tree)
        appendTreeAsText (text, child, depth + 1);
}

void cloneBlock (const Statement& source, StatementBlock& target)
{
    for (int i = 0; i < source.getNumChildren(); ++i)
        target.addStatement (source.getChild (i)->clone().get());
}

} // namespace

juce::String SyntaxTree::toString (int format) const
{
    juce::String text;

    if (format == Dump)
    {
        appendTreeAsText (text, toValueTree(), 0);
    }
    else if (format == Source)
    {
        text << "{";

        for (int i = 0; i < getNumChildren(); ++i)
            text << (dynamic_cast<const SyntaxTree*> (getChild (i)) != nullptr ? static_cast<const SyntaxTree&> (*getChild (i)).toString (format) : "") << ";\n";

        text << "}";
    }

    return text;
}

Statement::Ptr SyntaxTree::clone() const
{
    juce::ReferenceCountedObjectPtr<StatementBlock> copy (new StatementBlock (location, path));
    copy->isInlinedFunction = true;
    cloneBlock (*this, *copy);
    return copy;
}

//==============================================================================
Statement::Ptr StatementBlock::clone() const
{
    // The scope is not copied: the clone makes its own on first use, so its names stay apart from
    // those of the source.
    juce::ReferenceCountedObjectPtr<StatementBlock> copy (new StatementBlock (location, path));
    copy->isInlinedFunction = isInlinedFunction;
    copy->returnType = returnType;
    cloneBlock (*this, *copy);
    return copy;
}

BaseScope& StatementBlock::getBlockScope (BaseScope& enclosing)
{
    if (enclosing.scopeType == BaseScope::ScopeType::Class)
        return enclosing;

    // Made once and kept, so names declared in one pass are still found in the next. A later
    // `enclosing` has no effect on it.
    if (blockScope == nullptr)
        blockScope = std::make_unique<RegisterScope> (path, &enclosing);

    return *blockScope;
}

void StatementBlock::processChildren (BaseCompiler& compiler, BaseScope& scope)
{
    Expression::processChildren (compiler, getBlockScope (scope));
}

} // namespace snex::jit::Operations
