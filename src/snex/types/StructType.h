#pragma once

#include <deque>
#include "snex/types/ComplexType.h"

namespace snex::jit
{

/** Named members of any types, and functions that work on them. */
class StructType final : public ComplexType
{
public:
    struct Member
    {
        size_t getPosition() const noexcept     { return offset + padding; }

        juce::Identifier id;
        TypeDescriptor type;
        size_t offset = 0;                  /**< the end of the previous member */
        size_t padding = 0;                 /**< how far behind that it begins */
        InitialiserList::Ptr defaultList;
    };

    explicit StructType (const NamespacedIdentifier& name) : id (name) {}

    void addMember (const juce::Identifier& name, const TypeDescriptor& type)       { members.push_back ({ name, type, 0, 0, nullptr }); }

    /** A member of a type that native code defines, which tells where it lies. */
    void addExternalMember (const juce::Identifier&, const TypeDescriptor&, size_t position, const TypedValue& defaultValue);

    /** A function of a type that native code defines. */
    void addExternalFunction (FunctionEntry);

    const Member* findMember (const juce::Identifier& name) const noexcept;

    /** A name means a member only when it is a child of the struct's: a local variable may be called the same. */
    const Member* findMember (const NamespacedIdentifier& name) const noexcept      { return name.isChildOf (id) ? findMember (name.id) : nullptr; }

    void setDefaultList (const juce::Identifier& member, InitialiserList::Ptr);

    size_t getRequiredByteSize() const override;
    size_t getRequiredAlignment() const override                { return members.empty() ? 0 : members.front().type.getAlignment(); }
    void finaliseAlignment() override;
    void dumpTable (juce::String&, int& indentation, const void* blockStart, const void* data) const override;
    juce::Result initialise (void* data, const InitialiserList*) const override;
    InitialiserList::Ptr makeDefaultInitialiserList() const override;
    void registerAtNamespaceHandler (NamespaceHandler&) override;
    bool visitInstances (const Visitor&, const ComplexType&, void* data) override;

    /** Has copies of the functions: what must last is added to `memberFunctions`. */
    FunctionClass::Ptr getFunctionClass() override;

    juce::String appendTypeName() const override                { return id.toString(); }

    const NamespacedIdentifier id;
    std::deque<FunctionEntry> memberFunctions;
    std::vector<Member> members;

    /** Native code defines the type. */
    bool externalDefinition = false;
};

} // namespace snex::jit
