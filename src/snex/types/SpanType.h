/*
 * Describes an array type by its element type and length, from which its size, alignment and name
 * follow.
 */
#pragma once

#include "snex/types/ComplexType.h"

namespace snex::jit
{

/** A fixed number of elements, one behind the other. */
class SpanType final : public ComplexType
{
public:
    SpanType (const TypeDescriptor& element, int numElements) : elementType (element), size (numElements) {}

    // Padding behind the last element counts too: 3 elements of 12 bytes with an alignment of 8
    // take 3 * 16 = 48 bytes.
    size_t getRequiredByteSize() const override                 { return elementType.getStride() * (size_t) size; }
    size_t getRequiredAlignment() const override                { return elementType.getAlignment(); }
    void finaliseAlignment() override;
    void dumpTable (juce::String&, int& indentation, const void* blockStart, const void* data) const override;
    juce::Result initialise (void* data, const InitialiserList*) const override;
    InitialiserList::Ptr makeDefaultInitialiserList() const override;
    bool visitInstances (const Visitor&, const ComplexType&, void* data) override;
    FunctionClass::Ptr getFunctionClass() override;
    juce::String appendTypeName() const override;

    // Both are const because the size and the name are worked out from them anew at each call.
    const TypeDescriptor elementType;
    const int size;

private:
    static juce::String getTypeNameOfValue (const InitialiserList&, int index);
};

} // namespace snex::jit
