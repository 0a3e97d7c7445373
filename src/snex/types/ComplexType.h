#pragma once

#include <atomic>
#include "base/threads/WeakReference.h"
#include "snex/types/FunctionClass.h"
#include "snex/types/InitialiserList.h"

namespace snex::jit
{

class NamespaceHandler;

/** The next multiple of an alignment. 0 aligns nothing. */
constexpr size_t alignUp (size_t position, size_t alignment) noexcept
{
    return alignment == 0 ? position : (position + alignment - 1) / alignment * alignment;
}

/** Sizes in bytes don't grow beyond this: spans of spans could need more than a number can hold. No program may have nearly as much. */
constexpr size_t maxObjectSize = (size_t) 1 << 40;

/** A type that is more than one number: what its values look like in memory, and what can be done with them.

    A compile has one object for each type, see NamespaceHandler::registerComplexType. */
class ComplexType : public juce::ReferenceCountedObject
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<ComplexType>;

    /** Gets a value and its address. Return true to end the search. */
    using Visitor = std::function<bool (ComplexType&, void* data)>;

    ComplexType();
    ~ComplexType() override;

    virtual size_t getRequiredByteSize() const = 0;
    virtual size_t getRequiredAlignment() const = 0;

    /** Fixes the places of all members. */
    virtual void finaliseAlignment()                            { finalised = true; }

    /** Appends the value as text. `blockStart` is where the dumped data begin. */
    virtual void dumpTable (juce::String&, int& indentation, const void* blockStart, const void* data) const = 0;

    /** Writes a list into a value's memory. */
    virtual juce::Result initialise (void* data, const InitialiserList*) const = 0;

    virtual InitialiserList::Ptr makeDefaultInitialiserList() const = 0;
    virtual void registerAtNamespaceHandler (NamespaceHandler&);

    /** Shows the visitor all values of a type that this value holds. @returns whether it has ended the search */
    virtual bool visitInstances (const Visitor&, const ComplexType&, void* /*data*/)        { return false; }

    /** The functions and operators of the type, as a new object, or null. */
    virtual FunctionClass::Ptr getFunctionClass()               { return nullptr; }

    virtual bool acceptsCastFrom (Types::TypeId, const ComplexType* source) const           { return source == this; }
    virtual bool allowsCastTo (Types::TypeId, const ComplexType* target) const              { return target == this; }

    /** The name that follows from what the type is. */
    virtual juce::String appendTypeName() const = 0;

    //==============================================================================
    void setAlias (const NamespacedIdentifier& id)              { aliasId = id; }

    /** The alias, or else the name that follows from the type. */
    juce::String toString() const;

    bool isSameTypeName (const ComplexType&) const;

    bool finalised = false;
    NamespacedIdentifier aliasId;

    /** How many types exist in this process. */
    static std::atomic<int> numInstances;

protected:
    /** Writes one value into memory, after a test of its type. */
    static juce::Result writeValue (void* data, const TypeDescriptor&, const InitialiserList&, int listIndex, const juce::String& mismatch);

private:
    ORVA_WEAK_REFERENCEABLE
};

/** "gain is a float: write 0.0f", when a variable begins with a number of another type. */
juce::String describeOtherNumber (const juce::Identifier& name, Types::TypeId, const TypedValue&);

/** Appends what "dump" writes for each of many elements. Each gets an empty text: in one that grows, JUCE looks for the end each time. */
template <typename Dump>
void dumpElements (juce::String& text, int numElements, Dump dump)
{
    juce::StringArray elements;

    for (int i = 0; i < numElements; ++i)
    {
        juce::String element;
        dump (element, i);
        elements.add (element);
    }

    text << elements.joinIntoString ({});
}

/** Appends a line about a scalar in memory. */
void dumpItem (juce::String&, int indentation, const juce::String& symbol, const void* blockStart, const void* data, size_t size, Types::TypeId);

} // namespace snex::jit
