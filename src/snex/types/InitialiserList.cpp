/*
 * Holds the values of a brace list as reference-counted children, each a single value or a nested
 * list. Lists copy the array of pointers and share the children, so nesting is cheap and later
 * additions to one list don't show in another.
 */
#include "snex/types/InitialiserList.h"

namespace snex
{

InitialiserList::InitialiserList (const jit::TypedValue& value)
{
    addImmediateValue (value);
}

void InitialiserList::addImmediateValue (const jit::TypedValue& value)
{
    children.add (new ImmediateChild (value));
}

void InitialiserList::addChildList (const InitialiserList& list)
{
    children.add (new ListChild (list));
}

juce::Result InitialiserList::getValue (int index, jit::TypedValue& value) const
{
    const auto child = children[index];

    if (child == nullptr)
        return juce::Result::fail ("Can't find item at index " + juce::String (index));

    // A nested list counts as a value if it holds exactly one: { { 5 } } gives 5 at index 0, while
    // { { 3, 4 } } fails there.
    return child->getValue (value) ? juce::Result::ok() : juce::Result::fail ("Can't resolve value at index " + juce::String (index));
}

InitialiserList::Ptr InitialiserList::getChildList (int index) const
{
    const auto child = children[index];
    // A single value comes back as a new list of one; null stands for an index without a child.
    return child != nullptr ? child->createChildList() : nullptr;
}

juce::String InitialiserList::toString() const
{
    juce::String text;

    for (const auto* const child : children)
        text << child->toString();

    return text;
}

InitialiserList::Ptr InitialiserList::ListChild::createChildList() const
{
    InitialiserList::Ptr result (new InitialiserList());
    result->children = list.children;
    return result;
}

} // namespace snex
