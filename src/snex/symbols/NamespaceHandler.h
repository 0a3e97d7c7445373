#pragma once

#include <unordered_map>
#include "snex/types/VariadicType.h"

namespace snex::jit
{

/** The meaning of a name. */
enum class SymbolKind
{
    None,               /**< there is no such name */
    Struct,
    Function,
    Variable,
    TypeAlias,
    Constant,
    StaticClass         /**< a built-in object, such as Math */
};

/** All names of one compile: the namespaces, what they declare, and the types. */
class NamespaceHandler
{
public:
    struct SymbolEntry
    {
        NamespacedIdentifier id;
        TypeDescriptor type;
        SymbolKind kind = SymbolKind::None;
        TypedValue constantValue;
    };

    class Namespace final : public juce::ReferenceCountedObject
    {
    public:
        using Ptr = juce::ReferenceCountedObjectPtr<Namespace>;

        Namespace (const NamespacedIdentifier& name, Namespace* enclosing) : id (name), parent (enclosing) {}

        /** Only for names in this namespace. The first symbol of a name stays; others are ignored. */
        void addSymbol (const NamespacedIdentifier&, const TypeDescriptor&, SymbolKind);

        /** The symbol, whose path must be this namespace, or null. */
        SymbolEntry* findSymbol (const NamespacedIdentifier&) noexcept;

        /** By its last name. Where blocks lie in each other, a whole path takes long to make and to compare. */
        SymbolEntry* findSymbol (const juce::Identifier&) noexcept;

        bool containsSymbol (const NamespacedIdentifier& name) noexcept     { return findSymbol (name) != nullptr; }

        /** Keeps a number in the type that was declared. */
        juce::Result setConstantValue (const NamespacedIdentifier&, const TypedValue&);

        const NamespacedIdentifier id;
        Namespace* const parent;
        std::vector<SymbolEntry> symbols;
        std::vector<Namespace*> usedNamespaces;     /**< their names can be written without the path */
    };

    /** Goes into a namespace, which is made when there is none, and back again. */
    class ScopedNamespace
    {
    public:
        ScopedNamespace (NamespaceHandler&, const NamespacedIdentifier&);

        /** Enters a child of the current namespace. */
        ScopedNamespace (NamespaceHandler&, const juce::Identifier& name);

        ~ScopedNamespace()      { handler.currentNamespace = previous; }

    private:
        NamespaceHandler& handler;
        Namespace* const previous;

        JUCE_DECLARE_NON_COPYABLE (ScopedNamespace)
    };

    NamespaceHandler() = default;

    /** Completes a name as the current namespace sees it. A name that matches nothing stays as it is, when that is allowed. */
    juce::Result resolve (NamespacedIdentifier&, bool allowNoMatch) const;

    /** The type of that name or alias, or null. Completes the name. */
    ComplexType::Ptr getComplexType (NamespacedIdentifier&) const;

    /** @returns the type that stands for this one from now on: an equal one, when there is one already */
    ComplexType::Ptr registerComplexType (ComplexType::Ptr);

    /** Types are told apart by their names, so none of these may stand for two things. */
    bool isNameTaken (const NamespacedIdentifier&) const;

    VariadicSubType::Ptr getVariadicTemplate (NamespacedIdentifier) const;

    /** Into the current namespace. */
    void addSymbol (const NamespacedIdentifier&, const TypeDescriptor&, SymbolKind);

    //==============================================================================
    // These want complete names.
    SymbolEntry* findSymbolEntry (const NamespacedIdentifier&) const noexcept;
    SymbolKind getKindOfSymbol (const NamespacedIdentifier&) const noexcept;
    TypedValue getConstantOfSymbol (const NamespacedIdentifier&) const noexcept;
    bool isStaticClassSymbol (const NamespacedIdentifier& id) const noexcept    { return getKindOfSymbol (id) == SymbolKind::StaticClass; }

    /** The type of a symbol of one of these kinds, or a dynamic one. */
    TypeDescriptor findSymbol (const NamespacedIdentifier&, std::initializer_list<SymbolKind> allowedKinds) const;

    juce::Result setTypeInfo (const NamespacedIdentifier&, SymbolKind expectedKind, const TypeDescriptor&);

    Namespace* findNamespace (const NamespacedIdentifier&) const noexcept;

    /** The name, with a number if somebody has asked for it before. */
    NamespacedIdentifier makeUnique (const NamespacedIdentifier&);

    /** Makes the levels that don't exist. */
    void switchToNamespace (const NamespacedIdentifier&);

    /** Null until the first one is entered. */
    Namespace* getCurrentNamespace() const noexcept         { return currentNamespace; }
    NamespacedIdentifier getCurrentId() const               { return currentNamespace != nullptr ? currentNamespace->id : NamespacedIdentifier(); }

    juce::ReferenceCountedArray<VariadicSubType> variadicTemplates;

private:
    Namespace* getOrCreateNamespace (const NamespacedIdentifier&);

    juce::ReferenceCountedArray<ComplexType> complexTypes;
    std::unordered_map<NamespacedIdentifier, Namespace::Ptr, NamespacedIdentifier::Hash> namespaces;
    std::unordered_map<NamespacedIdentifier, int, NamespacedIdentifier::Hash> numUses;          // of names that makeUnique() has got
    Namespace* currentNamespace = nullptr;
    size_t sizeOfTypes = 0;             // how much there is to compare with each new type: one within many others has a long name

    JUCE_DECLARE_NON_COPYABLE (NamespaceHandler)
};

} // namespace snex::jit
