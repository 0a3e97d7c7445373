/*
 * Answers what a scalar or complex type is called and how much room it takes. A descriptor with a
 * complex type asks that type, and one without goes by its scalar id. Spans and structs build
 * their layouts on these sizes, alignments and strides.
 */
#include "snex/types/ComplexType.h"
#include "snex/types/SpanType.h"

namespace snex
{

juce::String Types::getTypeName (TypeId type)
{
    switch (type)
    {
        case Void:      return "void";
        case Float:     return "float";
        case Double:    return "double";
        case Integer:   return "int";
        case Block:     return "block";
        case Pointer:   return "pointer";
        case Dynamic:   return "any";
    }

    return "unknown";
}

size_t Types::getSize (TypeId type) noexcept
{
    // A block takes the 16 bytes of the record that TypedValue writes. Void and Dynamic take no
    // room.
    switch (type)
    {
        case Float:
        case Integer:   return 4;
        case Double:
        case Pointer:   return 8;
        case Block:     return 16;
        case Void:
        case Dynamic:   break;
    }

    return 0;
}

namespace jit
{

// The header only declares ComplexType, and counting its references needs the whole class, so
// these are defined here.
TypeDescriptor::TypeDescriptor() noexcept = default;
TypeDescriptor::TypeDescriptor (const TypeDescriptor&) = default;
TypeDescriptor::TypeDescriptor (TypeDescriptor&&) noexcept = default;
TypeDescriptor& TypeDescriptor::operator= (const TypeDescriptor&) = default;
TypeDescriptor& TypeDescriptor::operator= (TypeDescriptor&&) noexcept = default;
TypeDescriptor::~TypeDescriptor() = default;

TypeDescriptor::TypeDescriptor (Types::TypeId type, bool shouldBeConst, bool shouldBeRef) noexcept
    : isConst (shouldBeConst), isRef (shouldBeRef), typeId (type)
{
}

// Members are initialised in the order of their declaration, so typeId tests the pointer before
// complexType takes it over.
TypeDescriptor::TypeDescriptor (ComplexType::Ptr type, bool shouldBeConst, bool shouldBeRef)
    : isConst (shouldBeConst), isRef (shouldBeRef), typeId (type != nullptr ? Types::Pointer : Types::Dynamic), complexType (std::move (type))
{
}

bool TypeDescriptor::isSameTypeAs (const TypeDescriptor& other) const
{
    if (isComplex() && other.isComplex())
        return complexType->isSameTypeName (*other.complexType);

    // A bare pointer and an object share a typeId, so being complex has to match as well.
    return isComplex() == other.isComplex() && typeId == other.typeId;
}

bool TypeDescriptor::isFloat4() const noexcept
{
    const auto* const type = as<SpanType>();
    return type != nullptr && type->size == 4 && type->elementType.typeId == Types::Float;
}

TypeDescriptor TypeDescriptor::withFlags (bool shouldBeConst, bool shouldBeRef) const
{
    auto copy = *this;
    copy.isConst = shouldBeConst;
    copy.isRef = shouldBeRef;
    return copy;
}

size_t TypeDescriptor::getSize() const
{
    // The cap also applies to each level of nested spans: the outer one multiplies the capped size
    // of the inner one.
    return isComplex() ? juce::jmin (complexType->getRequiredByteSize(), maxObjectSize) : Types::getSize (typeId);
}

size_t TypeDescriptor::getAlignment() const
{
    return isComplex() ? complexType->getRequiredAlignment() : Types::getSize (typeId);
}

size_t TypeDescriptor::getStride() const
{
    // A struct of a double and a float has 12 bytes and an alignment of 8, so its stride is 16.
    // The minimum of 1 is for types without any bytes.
    return juce::jmax ((size_t) 1, alignUp (getSize(), getAlignment()));
}

juce::String TypeDescriptor::toString() const
{
    const juce::String prefix (isConst ? "const " : "");
    return isComplex() ? prefix + complexType->toString()
                       : prefix + Types::getTypeName (typeId) + (isRef ? "&" : "");
}

} // namespace jit
} // namespace snex
