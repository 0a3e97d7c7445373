#pragma once

#include <vector>
#include <juce_core/juce_core.h>

namespace snex::jit
{

/** The name of a symbol with the namespaces that it lies in, such as Math::sin. */
class NamespacedIdentifier
{
public:
    /** Empty: the root namespace, and what lies above a name without a path. */
    NamespacedIdentifier() = default;

    explicit NamespacedIdentifier (const juce::Identifier& name) : id (name) {}

    /** Marks a symbol that names nothing. It is called "null", unlike the empty name. */
    static const NamespacedIdentifier& null();

    /** Goes one level deeper. */
    void push (const juce::Identifier& name);

    NamespacedIdentifier getChildId (const juce::Identifier& name) const;
    NamespacedIdentifier getParent() const;

    /** Whether this is `parent` with one more name. */
    bool isChildOf (const NamespacedIdentifier& parent) const noexcept;

    bool isEmpty() const noexcept       { return id.isNull(); }
    bool isValid() const noexcept       { return ! isEmpty() && *this != null(); }

    bool operator== (const NamespacedIdentifier&) const noexcept = default;

    /** Joined by "::". */
    juce::String toString() const;

    /** For tables. Equal names of a process lie at the same address. */
    struct Hash
    {
        size_t operator() (const NamespacedIdentifier&) const noexcept;
    };

    std::vector<juce::Identifier> namespaces;       /**< outermost first */
    juce::Identifier id;
};

} // namespace snex::jit
