/*
 * Implements names with a path, where `id` is the last part and `namespaces` holds the parts
 * before it. push() and getChildId() go one level down, getParent() goes one up, and isChildOf()
 * tests for exactly one level.
 */
#include "snex/types/NamespacedIdentifier.h"

#include <algorithm>

namespace snex::jit
{

const NamespacedIdentifier& NamespacedIdentifier::null()
{
    static const NamespacedIdentifier instance ("null");
    return instance;
}

void NamespacedIdentifier::push (const juce::Identifier& name)
{
    // An empty name has no part to move into the path, so pushing "Math" gives plain Math.
    if (! isEmpty())
        namespaces.push_back (id);

    id = name;
}

NamespacedIdentifier NamespacedIdentifier::getChildId (const juce::Identifier& name) const
{
    auto child = *this;
    child.push (name);
    return child;
}

NamespacedIdentifier NamespacedIdentifier::getParent() const
{
    NamespacedIdentifier parent;

    // Math::sin gives Math; a name without a path gives the empty name.
    if (! namespaces.empty())
    {
        parent.namespaces.assign (namespaces.begin(), namespaces.end() - 1);
        parent.id = namespaces.back();
    }

    return parent;
}

bool NamespacedIdentifier::isChildOf (const NamespacedIdentifier& parent) const noexcept
{
    if (namespaces.empty())
        return parent.isEmpty();

    // For a::b::c the last namespace must be the parent's id, b, and the rest, a, its path. Deeper
    // descendants fail.
    return namespaces.back() == parent.id && std::equal (namespaces.begin(), namespaces.end() - 1, parent.namespaces.begin(), parent.namespaces.end());
}

juce::String NamespacedIdentifier::toString() const
{
    juce::String text;

    for (const auto& name : namespaces)
        text << name << "::";

    return text + id;
}

size_t NamespacedIdentifier::Hash::operator() (const NamespacedIdentifier& name) const noexcept
{
    const auto hash = [] (const juce::Identifier& i) { return std::hash<const void*>() (i.getCharPointer().getAddress()); };
    auto result = hash (name.id);

    // The factor makes the order of the parts count, so a::b::x and b::a::x normally differ.
    // Addresses change between runs, so don't store the hash.
    for (const auto& n : name.namespaces)
        result = result * 31 + hash (n);

    return result;
}

} // namespace snex::jit
