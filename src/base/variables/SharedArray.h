#pragma once

#include "base/variables/ListBits.h"
#include "base/variables/ReleaseVar.h"

namespace orva
{

/** The array in a juce::var, for operations that any thread may do at any time.

    Each operation is whole in itself. Elements that are replaced or removed are destroyed after the lock was left. */
class SharedArray
{
public:
    /** The var must hold an array and keep it alive. */
    explicit SharedArray (const juce::var& arrayValue) noexcept
        : owner (bitsOf (arrayValue).object),
          list (*reinterpret_cast<ListBits<VarBits>*> (reinterpret_cast<char*> (owner) + arrayOffset))
    {
    }

    int size() const noexcept
    {
        const ContainerLock lock (owner);
        return list.numUsed;
    }

    /** Copies the element into a var that was just made; false when there is none at that index. */
    bool read (int index, juce::var& newVar) const noexcept
    {
        const ContainerLock lock (owner);

        if (static_cast<unsigned> (index) >= static_cast<unsigned> (list.numUsed))
            return false;

        const auto& element = list.elements[index];

        if (isPlainType (element.type))
            bitsOf (newVar) = element;
        else
            newVar = reinterpret_cast<const juce::var&> (element);

        return true;
    }

    /** Replaces an element; false when there is none at that index. */
    bool replace (int index, const juce::var& value)
    {
        auto bits = copyBits (value);
        const auto exists = exchange (index, bits);
        releaseBits (bits);
        return exists;
    }

    /** Returns the new size. */
    int add (const juce::var& value)        { return insert (-1, value); }

    /** An index outside the array appends. */
    int insert (int index, const juce::var& value);

    void remove (int index);

    /** Keeps the memory, as reserve does. */
    void clear();
    void reserve (int capacity);

    /** Taken in slices, so that others wait for a few elements only. */
    juce::Array<juce::var> copy() const;

    /** Exchanges all elements at once, unless the size is no longer the expected one. */
    bool swapWith (juce::Array<juce::var>& other, int expectedSize) noexcept;

    /** Changes many elements at once: the function gets a copy, which then replaces them. */
    template <typename Change>
    void change (Change&& changeElements)
    {
        for (;;)
        {
            auto elements = copy();
            const auto oldSize = elements.size();
            changeElements (elements);

            if (swapWith (elements, oldSize))
                return;
        }
    }

private:
    bool exchange (int index, VarBits& bits) noexcept
    {
        const ContainerLock lock (owner);

        if (static_cast<unsigned> (index) >= static_cast<unsigned> (list.numUsed))
            return false;

        std::swap (list.elements[index], bits);
        return true;
    }

    static const std::ptrdiff_t arrayOffset;

    juce::ReferenceCountedObject* const owner;
    ListBits<VarBits>& list;

    static_assert (sizeof (ListBits<VarBits>) == sizeof (juce::Array<juce::var>));
};

} // namespace orva
