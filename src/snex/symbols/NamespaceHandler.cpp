/*
 * Keeps the names of a program in namespaces, which are found by their full path and linked to the
 * one around them, and its types in one list. Code enters a namespace, adds symbols to the current
 * one and has short names completed by resolve(). The lookups further down take such a complete
 * name apart: the path selects the namespace, the last part the symbol. The current namespace is
 * null until one is entered, so the methods that use it have to allow for that.
 */
#include "snex/symbols/NamespaceHandler.h"

#include <algorithm>
#include "snex/types/StructType.h"

namespace snex::jit
{

/** Names and types are looked for one after the other, so many thousands would keep the host busy for minutes. */
static void checkNumber (size_t number, size_t limit, const char* what)
{
    // The number is taken before the new entry is added: with a limit of 10000 names, the 10000th
    // still fits and the next one throws. What is thrown is a juce::String.
    if (number >= limit)
        throw "The program has too many " + juce::String (what);
}

void NamespaceHandler::Namespace::addSymbol (const NamespacedIdentifier& name, const TypeDescriptor& type, SymbolKind kind)
{
    if (! name.isChildOf (id) || containsSymbol (name))
        return;

    checkNumber (symbols.size(), 10000, "names");
    // This can move the entries, so a pointer from findSymbol() must not be kept while symbols are
    // added to the same namespace.
    symbols.push_back ({ name, type, kind, {} });
}

NamespaceHandler::SymbolEntry* NamespaceHandler::Namespace::findSymbol (const NamespacedIdentifier& name) noexcept
{
    return name.isChildOf (id) ? findSymbol (name.id) : nullptr;
}

NamespaceHandler::SymbolEntry* NamespaceHandler::Namespace::findSymbol (const juce::Identifier& name) noexcept
{
    for (auto& symbol : symbols)
        if (symbol.id.id == name)
            return &symbol;

    return nullptr;
}

juce::Result NamespaceHandler::Namespace::setConstantValue (const NamespacedIdentifier& name, const TypedValue& value)
{
    auto* const symbol = findSymbol (name);

    if (symbol == nullptr)
        return juce::Result::fail ("fail");

    // Whoever reads the constant can rely on its declared type: a double given to an int constant
    // is kept as an int.
    symbol->constantValue = value.getType() == symbol->type.typeId ? value : value.convertedTo (symbol->type.typeId);
    return juce::Result::ok();
}

//==============================================================================
NamespaceHandler::ScopedNamespace::ScopedNamespace (NamespaceHandler& h, const NamespacedIdentifier& id)
    : handler (h), previous (h.currentNamespace)
{
    // `previous` was stored before this switch. Nested objects have to end in reverse order, as
    // each one puts back what it found, even null.
    handler.switchToNamespace (id);
}

NamespaceHandler::ScopedNamespace::ScopedNamespace (NamespaceHandler& h, const juce::Identifier& name)
    : ScopedNamespace (h, h.getCurrentId().getChildId (name))
{
}

//==============================================================================
juce::Result NamespaceHandler::resolve (NamespacedIdentifier& id, bool allowNoMatch) const
{
    if (currentNamespace == nullptr)
        return juce::Result::fail ("no namespace available");

    if (currentNamespace->containsSymbol (id))
        return juce::Result::ok();

    const auto qualifier = id.getParent();

    // A name without a path, or with that of the current namespace, may mean something further
    // out, and the nearest one wins. Within a::b, the name a::b::x becomes a::x if only a has an
    // x.
    if (qualifier.isEmpty() || qualifier == currentNamespace->id)
    {
        for (auto* n = currentNamespace->parent; n != nullptr; n = n->parent)
        {
            if (const auto* const symbol = n->findSymbol (id.id))
            {
                id = symbol->id;
                return juce::Result::ok();
            }
        }
    }

    std::vector<NamespacedIdentifier> matches;

    // The namespace that the path names comes next. Its own symbols go before those of the
    // namespaces it uses, which are only collected here, so that two matches can be noticed.
    if (auto* const n = findNamespace (qualifier))
    {
        if (n->containsSymbol (id))
            return juce::Result::ok();

        for (auto* const used : n->usedNamespaces)
            if (const auto* const symbol = used->findSymbol (id.id))
                matches.push_back (symbol->id);
    }

    // Two matches are an error even if no match would be allowed. The name is left unchanged then.
    if (matches.size() == 1)
        id = matches.front();
    else if (matches.size() > 1)
        return juce::Result::fail (id.id + " is ambiguous");
    else if (! allowNoMatch)
        return juce::Result::fail (id.id + " can't be resolved");

    return juce::Result::ok();
}

ComplexType::Ptr NamespaceHandler::getComplexType (NamespacedIdentifier& id) const
{
    // The result is ignored on purpose: a name that can't be completed is compared as it stands.
    resolve (id, true);

    for (auto* const type : complexTypes)
    {
        // Most types may have no alias, and an empty one must not match an empty name.
        if (! type->aliasId.isEmpty() && type->aliasId == id)
            return type;

        // Only these have a name that can be written as one.
        if (const auto* const structType = dynamic_cast<StructType*> (type); structType != nullptr && structType->id == id)
            return type;
    }

    return nullptr;
}

ComplexType::Ptr NamespaceHandler::registerComplexType (ComplexType::Ptr type)
{
    const auto name = type->appendTypeName();

    // The caller has to go on with the returned type, not with the one it passed, or two objects
    // would stand for the same type.
    for (auto* const other : complexTypes)
        if ((! other->aliasId.isEmpty() && other->aliasId == type->aliasId) || other->appendTypeName() == name)
            return other;

    // Each type costs 50 plus the length of its name. With names of 10 letters that is 60 each, so
    // 2499 types fit and the 2500th throws.
    sizeOfTypes += 50 + (size_t) name.length();
    checkNumber (sizeOfTypes, 150000, "types");

    // Gives the type a current namespace to register in. The root stays the current one
    // afterwards.
    if (currentNamespace == nullptr)
        switchToNamespace ({});

    type->registerAtNamespaceHandler (*this);
    complexTypes.add (type);
    return type;
}

bool NamespaceHandler::isNameTaken (const NamespacedIdentifier& id) const
{
    const auto text = id.toString();
    // Symbols alone aren't enough: a registered type can have this name without a symbol for it.
    return getKindOfSymbol (id) != SymbolKind::None
           || std::any_of (complexTypes.begin(), complexTypes.end(), [&] (const auto* type) { return type->toString() == text; });
}

VariadicSubType::Ptr NamespaceHandler::getVariadicTemplate (NamespacedIdentifier id) const
{
    // Works on a copy, so the caller's name isn't completed.
    resolve (id, true);

    for (auto* const candidate : variadicTemplates)
        if (candidate->variadicId == id)
            return candidate;

    return nullptr;
}

void NamespaceHandler::addSymbol (const NamespacedIdentifier& id, const TypeDescriptor& type, SymbolKind kind)
{
    // Without a current namespace the symbol is dropped silently.
    if (currentNamespace != nullptr)
        currentNamespace->addSymbol (id, type, kind);
}

//==============================================================================
NamespaceHandler::SymbolEntry* NamespaceHandler::findSymbolEntry (const NamespacedIdentifier& id) const noexcept
{
    auto* const n = findNamespace (id.getParent());
    return n != nullptr ? n->findSymbol (id) : nullptr;
}

SymbolKind NamespaceHandler::getKindOfSymbol (const NamespacedIdentifier& id) const noexcept
{
    const auto* const symbol = findSymbolEntry (id);
    return symbol != nullptr ? symbol->kind : SymbolKind::None;
}

TypedValue NamespaceHandler::getConstantOfSymbol (const NamespacedIdentifier& id) const noexcept
{
    const auto* const symbol = findSymbolEntry (id);
    return symbol != nullptr && symbol->kind == SymbolKind::Constant ? symbol->constantValue : TypedValue();
}

TypeDescriptor NamespaceHandler::findSymbol (const NamespacedIdentifier& id, std::initializer_list<SymbolKind> allowedKinds) const
{
    const auto* const symbol = findSymbolEntry (id);
    const auto isAllowed = symbol != nullptr && std::find (allowedKinds.begin(), allowedKinds.end(), symbol->kind) != allowedKinds.end();
    return isAllowed ? symbol->type : TypeDescriptor();
}

juce::Result NamespaceHandler::setTypeInfo (const NamespacedIdentifier& id, SymbolKind expectedKind, const TypeDescriptor& type)
{
    auto* const n = findNamespace (id.getParent());

    if (n == nullptr)
        return juce::Result::fail ("Can't find namespace");

    auto* const symbol = n->findSymbol (id);

    if (symbol == nullptr)
        return juce::Result::fail ("Can't find symbol");

    if (symbol->kind != expectedKind)
        return juce::Result::fail ("Symbol type mismatch");

    symbol->type = type;
    return juce::Result::ok();
}

NamespaceHandler::Namespace* NamespaceHandler::findNamespace (const NamespacedIdentifier& id) const noexcept
{
    const auto found = namespaces.find (id);
    return found != namespaces.end() ? found->second.get() : nullptr;
}

NamespacedIdentifier NamespaceHandler::makeUnique (const NamespacedIdentifier& name)
{
    // A name that is new to the map starts at 0, so asking for x three times gives x, x_2 and x_3.
    const auto number = ++numUses[name];
    return number == 1 ? name : name.getParent().getChildId (name.id + "_" + juce::String (number));
}

void NamespaceHandler::switchToNamespace (const NamespacedIdentifier& id)
{
    currentNamespace = getOrCreateNamespace (id);
}

NamespaceHandler::Namespace* NamespaceHandler::getOrCreateNamespace (const NamespacedIdentifier& id)
{
    if (auto* const existing = findNamespace (id))
        return existing;

    // The outer levels are made first, as each needs its parent: a::b brings a and the root, whose
    // empty path ends the recursion. The map holds references to the objects, so the plain
    // pointers between them stay valid when it grows.
    const Namespace::Ptr created (new Namespace (id, id.isEmpty() ? nullptr : getOrCreateNamespace (id.getParent())));
    namespaces.emplace (id, created);
    return created.get();
}

} // namespace snex::jit
