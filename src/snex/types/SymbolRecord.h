#pragma once

#include "snex/types/NamespacedIdentifier.h"
#include "snex/types/TypedValue.h"

namespace snex::jit
{

/** A named thing with a type, such as the argument of a function. */
struct SymbolRecord
{
    /** Names nothing. */
    SymbolRecord() : id (NamespacedIdentifier::null()), type (Types::Void) {}

    SymbolRecord (NamespacedIdentifier name, TypeDescriptor t) : id (std::move (name)), resolved (! t.isDynamic()), type (std::move (t)) {}

    juce::String toString() const       { return (resolved ? type.toString() + " " : "unresolved ") + id.toString(); }

    NamespacedIdentifier id;
    bool resolved = false;              /**< whether the type is known */
    TypedValue constantValue;           /**< void unless it names a constant */
    TypeDescriptor type;
};

} // namespace snex::jit
