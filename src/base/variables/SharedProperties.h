#pragma once

#include <atomic>
#include "base/variables/IndexedObject.h"
#include "base/variables/ListBits.h"
#include "base/variables/VariableObject.h"
#include "base/variables/VirtualTableCache.h"

namespace orva
{

/** The properties of a script object, for operations that any thread may do at any time.

    Plain objects are read in place. Objects of other classes are asked through their own functions, which must not touch
    further arrays or objects. */
class SharedProperties
{
public:
    /** Where a place in a script found a name the last time; the next look-up starts there. */
    using Hint = std::atomic<int>;

    explicit SharedProperties (juce::DynamicObject& o) noexcept : object (o), kind (static_cast<Kind> (classBitsOf<classify> (o))) {}

    /** Copies the value into a var that was just made; false when there is no such property. Methods count only when
        `evenMethods` is set: to a script they are no properties. */
    bool read (const juce::Identifier& name, juce::var& newVar, Hint& hint, bool evenMethods = false) const
    {
        if (kind > Kind::indexed)
            return readOther (name, newVar, evenMethods);

        const ContainerLock lock (&object);
        const auto index = find (name, hint);

        if (index < 0)
            return false;

        const auto& value = getList().elements[index].value;

        if (isPlain (value))
            bitsOf (newVar) = bitsOf (value);
        else if (evenMethods || bitsOf (value).type != varTypes.method)
            newVar = value;
        else
            return false;

        return true;
    }

    bool read (const juce::Identifier& name, juce::var& newVar) const     { Hint none { 0 }; return read (name, newVar, none); }

    void write (const juce::Identifier& name, const juce::var& value, Hint&);
    void write (const juce::Identifier& name, const juce::var& value)     { Hint none { 0 }; write (name, value, none); }

    //==============================================================================
    /** By position, in the order of definition. */
    int size() const noexcept;
    juce::Identifier getName (int index) const;
    juce::var getValue (int index) const;
    void setValue (int index, const juce::var& value);

    /** Removes all of a plain object. */
    void clear();

    /** All names and values at one moment. */
    juce::NamedValueSet copy() const;

private:
    struct Property
    {
        juce::Identifier name;
        juce::var value;
    };

    enum class Kind : std::uint16_t { plain, indexed, variables, other };
    enum class Missing { nothing, memory, index };

    static std::uint16_t classify (const juce::ReferenceCountedObject&);

    VariableObject& getVariables() const noexcept       { return static_cast<VariableObject&> (object); }
    IndexedObject& getIndexed() const noexcept          { return static_cast<IndexedObject&> (object); }
    ListBits<Property>& getList() const noexcept        { return reinterpret_cast<ListBits<Property>&> (object.getProperties()); }

    /** The index of the name, or -1. Call it with the lock held. */
    int find (const juce::Identifier& name, Hint& hint) const noexcept
    {
        const auto& list = getList();
        const auto expected = hint.load (std::memory_order_relaxed);
        const auto isThere = static_cast<unsigned> (expected) < static_cast<unsigned> (list.numUsed) && list.elements[expected].name == name;
        return isThere ? expected : search (name, hint);
    }

    int search (const juce::Identifier&, Hint&) const noexcept;
    bool readOther (const juce::Identifier&, juce::var& newVar, bool evenMethods) const;
    Missing tryToWrite (const juce::Identifier&, VarBits&, Hint&) noexcept;
    void indexNewNames();

    juce::DynamicObject& object;
    const Kind kind;

    static_assert (sizeof (ListBits<Property>) == sizeof (juce::NamedValueSet));
    static_assert (sizeof (Property) == sizeof (juce::NamedValueSet::NamedValue));
};

} // namespace orva
