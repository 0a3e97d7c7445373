#pragma once

#include "snex/types/ComplexType.h"

namespace snex::jit
{

class VariadicTypeBase;

/** A template that takes any number of types, such as container::chain: its name and its functions. */
class VariadicSubType final : public juce::ReferenceCountedObject
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<VariadicSubType>;

    NamespacedIdentifier variadicId;
    std::vector<FunctionEntry> functions;
};

/** A use of such a template: objects of its types, one behind the other. */
class VariadicTypeBase final : public ComplexType
{
public:
    VariadicTypeBase (VariadicSubType::Ptr d, juce::ReferenceCountedArray<ComplexType> t) : description (std::move (d)), types (std::move (t)) {}

    /** The type of the object that a call belongs to, or null. */
    static VariadicTypeBase* getFromInlineData (InlineData&);

    /** Where a sub-type's object lies. An index behind the last one gives the size. */
    size_t getOffset (int index) const;

    size_t getRequiredByteSize() const override                 { return getOffset (types.size()); }
    size_t getRequiredAlignment() const override;
    void finaliseAlignment() override;
    void dumpTable (juce::String&, int& indentation, const void* blockStart, const void* data) const override;
    juce::Result initialise (void* data, const InitialiserList*) const override;
    InitialiserList::Ptr makeDefaultInitialiserList() const override;
    bool visitInstances (const Visitor&, const ComplexType&, void* data) override;
    FunctionClass::Ptr getFunctionClass() override;
    juce::String appendTypeName() const override;

    const VariadicSubType::Ptr description;
    const juce::ReferenceCountedArray<ComplexType> types;
};

} // namespace snex::jit
