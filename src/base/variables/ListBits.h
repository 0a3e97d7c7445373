#pragma once

#include <cstdlib>
#include <cstring>
#include "base/variables/ContainerLock.h"

namespace orva
{

/** The memory of a juce::Array, so that elements can be moved as bits and room for more is made outside the lock.
    Element must be something that may be moved as bits, as juce::var and juce::Identifier are. */
template <typename Element>
struct [[gnu::may_alias]] ListBits
{
    Element* elements;
    int numAllocated, numUsed;

    bool isFull() const noexcept    { return numUsed >= numAllocated; }

    /** Moves the elements from there on up by one, and returns the free place to fill. An index outside the list means its end.
        Call it with the lock held, unless isFull. */
    Element& open (int index) noexcept
    {
        if (index < 0 || index > numUsed)
            index = numUsed;

        std::memmove (static_cast<void*> (elements + index + 1), elements + index, sizeof (Element) * static_cast<size_t> (numUsed - index));
        ++numUsed;
        return elements[index];
    }

    /** Closes the gap of an element whose content was taken. Call it with the lock held. */
    void close (int index) noexcept
    {
        --numUsed;
        std::memmove (static_cast<void*> (elements + index), elements + index + 1, sizeof (Element) * static_cast<size_t> (numUsed - index));
    }

    /** Call it without the lock when the list is full, and try again. */
    void grow (const juce::ReferenceCountedObject* owner)
    {
        const auto n = [&]
        {
            const ContainerLock lock (owner);
            return numAllocated;
        }();

        reserve (owner, n + n / 2 + 8);
    }

    void reserve (const juce::ReferenceCountedObject* owner, int capacity)
    {
        auto* block = static_cast<Element*> (std::malloc (sizeof (Element) * static_cast<size_t> (capacity)));

        if (block == nullptr)
            throw juce::String ("Out of memory");

        {
            const ContainerLock lock (owner);

            if (capacity > numAllocated)
            {
                if (numUsed > 0)
                    std::memcpy (static_cast<void*> (block), elements, sizeof (Element) * static_cast<size_t> (numUsed));

                std::swap (elements, block);
                numAllocated = capacity;
            }
        }

        std::free (block);
    }
};

} // namespace orva
