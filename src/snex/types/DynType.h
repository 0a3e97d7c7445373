#pragma once

#include "snex/types/ComplexType.h"

namespace snex::jit
{

/** A view of elements that lie elsewhere. */
class DynType final : public ComplexType
{
public:
    /** The form of a value in memory. Compiled code reads and writes these fields. */
    struct Value
    {
        juce::uint32 reserved = 0;
        juce::int32 size = 0;
        void* data = nullptr;
    };

    explicit DynType (const TypeDescriptor& element) : elementType (element) {}

    size_t getRequiredByteSize() const override                 { return sizeof (Value); }
    size_t getRequiredAlignment() const override                { return alignof (Value); }
    void dumpTable (juce::String&, int& indentation, const void* blockStart, const void* data) const override;

    /** Takes a pointer and a number of elements. Without a pointer there are none. */
    juce::Result initialise (void* data, const InitialiserList*) const override;

    InitialiserList::Ptr makeDefaultInitialiserList() const override;
    FunctionClass::Ptr getFunctionClass() override;
    juce::String appendTypeName() const override                { return "dyn<" + elementType.toString() + ">"; }

    /** Only a span of the same elements can be viewed: false for all else. */
    bool addView (const TypeDescriptor& viewed);

    const TypeDescriptor elementType;

    /** How many elements the largest span has that a program views with this type. */
    int maxNumElements = 0;
};

} // namespace snex::jit
