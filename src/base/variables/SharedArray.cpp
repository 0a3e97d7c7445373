/*
 * Changes the array inside a var under the lock of its counted object, working on the raw bits of
 * the elements. Memory is obtained and old values are released outside the lock, so an operation
 * may take it several times and must check the size again each time.
 */
#include "base/variables/SharedArray.h"

namespace orva
{

/** How far a var's array lies behind the start of the counted object that holds it. */
static std::ptrdiff_t findArrayOffset()
{
    const juce::var value { juce::Array<juce::var>() };
    return reinterpret_cast<char*> (value.getArray()) - reinterpret_cast<char*> (bitsOf (value).object);
}

const std::ptrdiff_t SharedArray::arrayOffset = findArrayOffset();

int SharedArray::insert (int index, const juce::var& value)
{
    // The copy's reference passes to the array with the bits, so nothing is released here. When
    // the list is full, the same bits wait for the next round, as other threads may use up the new
    // room first.
    const auto bits = copyBits (value);

    for (;;)
    {
        {
            const ContainerLock lock (owner);

            if (! list.isFull())
            {
                list.open (index) = bits;
                return list.numUsed;
            }
        }

        list.grow (owner);
    }
}

void SharedArray::remove (int index)
{
    // Stays void for an index outside the array, and releaseBits then does nothing.
    VarBits removed { varTypes.none, 0 };

    {
        const ContainerLock lock (owner);

        if (juce::isPositiveAndBelow (index, list.numUsed))
        {
            removed = list.elements[index];
            list.close (index);
        }
    }

    releaseBits (removed);
}

void SharedArray::clear()
{
    constexpr int sliceSize = 64;
    VarBits removed[sliceSize];

    // Takes slices from the end until one is not full: 150 elements go as 64, 64 and 22. Elements
    // that others add between two slices may be removed too.
    for (int n = sliceSize; n == sliceSize;)
    {
        {
            const ContainerLock lock (owner);
            n = juce::jmin (sliceSize, list.numUsed);
            list.numUsed -= n;
            std::copy_n (list.elements + list.numUsed, n, removed);
        }

        for (int i = 0; i < n; ++i)
            releaseBits (removed[i]);
    }
}

void SharedArray::reserve (int capacity)
{
    constexpr int maxReserved = 1 << 26;

    if (capacity > 0)
        list.reserve (owner, juce::jmin (capacity, maxReserved));
}

juce::Array<juce::var> SharedArray::copy() const
{
    constexpr int sliceSize = 64;

    juce::Array<juce::var> result;
    result.ensureStorageAllocated (size());

    for (;;)
    {
        // No larger than needed: a script may copy a million small arrays.
        const auto end = juce::jmin (size(), result.size() + sliceSize);
        result.ensureStorageAllocated (end);
        const ContainerLock lock (owner);

        // The array may have shrunk since `end` was calculated, so the size is read again under
        // the lock.
        for (int i = result.size(); i < juce::jmin (end, list.numUsed); ++i)
            result.add (reinterpret_cast<const juce::var&> (list.elements[i]));

        if (result.size() >= list.numUsed)
            return result;
    }
}

bool SharedArray::swapWith (juce::Array<juce::var>& other, int expectedSize) noexcept
{
    const ContainerLock lock (owner);

    // Another size means that elements came or went since the copy was made; `change` then starts
    // again with a new one.
    if (list.numUsed != expectedSize)
        return false;

    std::swap (list, reinterpret_cast<ListBits<VarBits>&> (other));
    return true;
}

} // namespace orva
