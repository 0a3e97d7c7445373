#pragma once

#include <juce_core/juce_core.h>

namespace snex
{

struct Types
{
    /** The scalar types. The numbers are part of the format of dumps and signatures. */
    enum TypeId : int
    {
        Void = 0,
        Float = 16,
        Double = 32,
        Integer = 64,
        Block = 128,        /**< floats that lie elsewhere: a value is the address of a 16-byte record */
        Pointer = 143,      /**< with a complex type: an object of that type */
        Dynamic = 255       /**< not known yet; in signatures: any */
    };

    static juce::String getTypeName (TypeId);

    /** Both its size in bytes and its alignment. */
    static size_t getSize (TypeId) noexcept;

    static constexpr bool isNumber (TypeId t) noexcept      { return t == Float || t == Double || t == Integer; }
};

namespace jit
{

using Types = snex::Types;
class ComplexType;

/** The type of a value, a variable or an argument. */
struct TypeDescriptor
{
    TypeDescriptor() noexcept;
    TypeDescriptor (Types::TypeId, bool isConst = false, bool isRef = false) noexcept;

    /** An object. No type gives an unknown one. */
    explicit TypeDescriptor (juce::ReferenceCountedObjectPtr<ComplexType>, bool isConst = false, bool isRef = false);

    TypeDescriptor (const TypeDescriptor&);
    TypeDescriptor (TypeDescriptor&&) noexcept;
    TypeDescriptor& operator= (const TypeDescriptor&);
    TypeDescriptor& operator= (TypeDescriptor&&) noexcept;
    ~TypeDescriptor();

    bool isComplex() const noexcept         { return complexType != nullptr; }
    bool isDynamic() const noexcept         { return typeId == Types::Dynamic; }
    bool isVoid() const noexcept            { return typeId == Types::Void; }

    /** Whether values of this type can be converted to another one's: it is neither unknown nor nothing. */
    bool isDefinite() const noexcept        { return isComplex() || ! (isDynamic() || isVoid()); }

    /** Whether both are the same scalar, or complex types of one name. "const" and "&" don't matter. */
    bool isSameTypeAs (const TypeDescriptor&) const;

    /** The complex type as that class, or null. */
    template <typename Type>
    Type* as() const noexcept               { return dynamic_cast<Type*> (complexType.get()); }

    /** Four floats in one register. */
    bool isFloat4() const noexcept;

    TypeDescriptor withFlags (bool isConst, bool isRef) const;

    size_t getSize() const;
    size_t getAlignment() const;

    /** The distance of neighbours in a span or behind a dyn. Loops go by it, so there is one between objects without members, too. */
    size_t getStride() const;

    juce::String toString() const;

    bool isConst = false, isRef = false;
    Types::TypeId typeId = Types::Dynamic;
    juce::ReferenceCountedObjectPtr<ComplexType> complexType;
};

} // namespace jit
} // namespace snex
