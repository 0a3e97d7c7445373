#pragma once

#include <array>
#include <vector>

namespace olac
{

/** A list that holds its first entries inside itself: short lists need no heap memory, so they may grow while notes play. */
template <typename Type, size_t inlineCapacity>
class SmallList
{
public:
    Type* begin() noexcept                        { return data(); }
    Type* end() noexcept                          { return data() + numUsed; }
    const Type* begin() const noexcept            { return data(); }
    const Type* end() const noexcept              { return data() + numUsed; }
    size_t size() const noexcept                  { return numUsed; }
    bool empty() const noexcept                   { return numUsed == 0; }
    Type& operator[] (size_t index) noexcept      { return data()[index]; }

    void clear() noexcept                         { numUsed = 0; }

    /** Makes room for a number of entries, so that adding them needs no further memory. */
    void reserve (size_t capacity)
    {
        if (capacity <= getCapacity())
            return;

        std::vector<Type> larger (capacity);
        std::copy (begin(), end(), larger.begin());
        heapEntries.swap (larger);
    }

    void add (Type entry)
    {
        if (numUsed == getCapacity())
            reserve (2 * numUsed);

        data()[numUsed++] = entry;
    }

    /** Removes an entry; the last one takes its place. */
    void removeUnordered (size_t index) noexcept  { data()[index] = data()[--numUsed]; }

private:
    size_t getCapacity() const noexcept           { return heapEntries.empty() ? inlineCapacity : heapEntries.size(); }
    Type* data() noexcept                         { return heapEntries.empty() ? inlineEntries.data() : heapEntries.data(); }
    const Type* data() const noexcept             { return heapEntries.empty() ? inlineEntries.data() : heapEntries.data(); }

    std::array<Type, inlineCapacity> inlineEntries {};
    std::vector<Type> heapEntries;
    size_t numUsed = 0;
};

} // namespace olac
