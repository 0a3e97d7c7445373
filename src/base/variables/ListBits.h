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

    /** Makes a free place at the index, under the lock of `owner`, and calls fill (Element&) there with the lock held.
        An index outside the list means its end. Returns the new size. */
    template <typename Fill>
    int insert (const juce::ReferenceCountedObject* owner, int index, Fill&& fill)
    {
        for (;;)
        {
            int needed;

            {
                const ContainerLock lock (owner);

                if (numUsed < numAllocated)
                {
                    if (index < 0 || index > numUsed)
                        index = numUsed;

                    std::memmove (static_cast<void*> (elements + index + 1), elements + index, sizeof (Element) * static_cast<size_t> (numUsed - index));
                    fill (elements[index]);
                    return ++numUsed;
                }

                needed = numUsed + 1;
            }

            reserve (owner, needed + needed / 2 + 8);
        }
    }

    /** Closes the gap; the caller has taken the element's content. Call it with the lock held. */
    void close (int index) noexcept
    {
        --numUsed;
        std::memmove (static_cast<void*> (elements + index), elements + index + 1, sizeof (Element) * static_cast<size_t> (numUsed - index));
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
