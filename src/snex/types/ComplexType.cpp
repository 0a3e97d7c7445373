/*
 * Holds what all complex types share: a count of living objects, their names, and helpers that
 * write a checked value into memory or print one as text. An alias, once set, replaces the derived
 * name wherever toString() is used, including comparisons.
 */
#include "snex/types/ComplexType.h"

#include "snex/symbols/NamespaceHandler.h"

namespace snex::jit
{

std::atomic<int> ComplexType::numInstances { 0 };

ComplexType::ComplexType()
{
    ++numInstances;
}

ComplexType::~ComplexType()
{
    --numInstances;
}

void ComplexType::registerAtNamespaceHandler (NamespaceHandler& handler)
{
    if (! aliasId.isEmpty())
        handler.addSymbol (aliasId, TypeDescriptor (this, false, true), SymbolKind::TypeAlias);
}

juce::String ComplexType::toString() const
{
    return aliasId.isEmpty() ? appendTypeName() : aliasId.toString();
}

bool ComplexType::isSameTypeName (const ComplexType& other) const
{
    // Different objects count as the same type if their names agree, aliases included. The pointer
    // test avoids building both strings.
    return this == &other || toString() == other.toString();
}

juce::String describeOtherNumber (const juce::Identifier& name, Types::TypeId type, const TypedValue& value)
{
    // An empty text means there is nothing to suggest: the types agree already, or one of them is
    // no number.
    if (type == value.getType() || ! Types::isNumber (type) || ! Types::isNumber (value.getType()))
        return {};

    return name + " is " + (type == Types::Integer ? "an " : "a ") + Types::getTypeName (type) + ": write " + value.convertedTo (type).toSource();
}

juce::Result ComplexType::writeValue (void* data, const TypeDescriptor& type, const InitialiserList& list, int index, const juce::String& mismatch)
{
    TypedValue value;

    if (const auto result = list.getValue (index, value); result.failed())
        return result;

    // Types must match exactly, nothing is converted here. On failure the memory stays as it was.
    if (value.getType() != type.typeId)
        return juce::Result::fail (mismatch);

    value.writeTo (data);
    return juce::Result::ok();
}

void dumpItem (juce::String& text, int indentation, const juce::String& symbol, const void* blockStart, const void* data, size_t size, Types::TypeId type)
{
    const auto offset = (juce::uint64) ((const char*) data - (const char*) blockStart);
    const auto typeName = type == Types::Dynamic ? juce::String ("auto") : Types::getTypeName (type);
    // Only numbers are read from memory; other types print a null or empty placeholder.
    const auto value = Types::isNumber (type) ? TypedValue::readFrom (data, type)
                                              : type == Types::Pointer ? TypedValue ((void*) nullptr) : TypedValue (nullptr, 0);

    text << juce::String::repeatedString ("  ", indentation) << typeName << " " << symbol
         << "{ Value: " << value.toString() << ", Size: " << juce::String (size) << ", Offset: " << juce::String (offset)
         << ", Absolute: " << juce::String ((juce::uint64) data) << " }\n";

    // Size 0 is excluded first, as it can't be a divisor. Offset 6 with size 4 leaves 2 and counts
    // as unaligned.
    if (size != 0 && offset % size != 0)
        text << " (Unaligned!)";
}

} // namespace snex::jit
