#pragma once

#include "snex/types/ComplexType.h"

namespace snex::jit
{

/** An index that stays below a limit: what is assigned is divided by it, and the remainder kept. */
class WrapType final : public ComplexType
{
public:
    explicit WrapType (int limit) : size (limit) {}

    size_t getRequiredByteSize() const override                 { return 4; }
    size_t getRequiredAlignment() const override                { return 4; }
    void dumpTable (juce::String&, int& indentation, const void* blockStart, const void* data) const override;
    juce::Result initialise (void* data, const InitialiserList*) const override;
    InitialiserList::Ptr makeDefaultInitialiserList() const override    { return new InitialiserList (TypedValue (0)); }
    FunctionClass::Ptr getFunctionClass() override;
    bool allowsCastTo (Types::TypeId, const ComplexType* target) const override;
    juce::String appendTypeName() const override                { return "wrap<" + juce::String (size) + ">"; }

    /** Whether all values are numbers of elements. A wrap that begins with a negative number keeps it, until something is assigned. */
    bool isIndex() const noexcept                               { return juce::isPowerOfTwo (size) && ! hasNegativeValues; }

    const int size;

private:
    /** All first values are tried before code is generated. */
    mutable bool hasNegativeValues = false;
};

} // namespace snex::jit
