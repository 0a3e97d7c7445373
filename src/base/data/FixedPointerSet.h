#pragma once

#include "base/threads/Relaxed.h"

#include <algorithm>
#include <array>

namespace orva
{

/** At most `Capacity` pointers, each once, without allocating. What doesn't fit is refused. They stay in their order as long as none
    is removed. One thread uses it; others may ask for its size. */
template <class Element, int Capacity = 256>
class FixedPointerSet
{
public:
    /** Returns false when the set is full; an element that is already there stays there once. */
    bool insert (Element* element) noexcept
    {
        if (contains (element))
            return true;

        if (count == Capacity)
            return false;

        elements[static_cast<size_t> (count)] = element;
        count = count + 1;
        return true;
    }

    /** The last element moves into the freed place. */
    bool remove (Element* element) noexcept
    {
        auto* found = std::find (begin(), end(), element);

        if (found == end())
            return false;

        count = count - 1;
        *found = elements[static_cast<size_t> (count)];
        return true;
    }

    bool contains (const Element* element) const noexcept   { return std::find (begin(), end(), element) != end(); }
    void truncate (int newSize) noexcept                    { count = std::clamp (newSize, 0, count.get()); }
    void clear() noexcept                                   { count = 0; }

    int size() const noexcept                               { return count; }
    bool isEmpty() const noexcept                           { return count == 0; }
    Element* operator[] (int index) const noexcept          { return elements[static_cast<size_t> (index)]; }

    Element** begin() noexcept                              { return elements.data(); }
    Element** end() noexcept                                { return elements.data() + count; }
    Element* const* begin() const noexcept                  { return elements.data(); }
    Element* const* end() const noexcept                    { return elements.data() + count; }

private:
    std::array<Element*, static_cast<size_t> (Capacity)> elements {};
    Relaxed<int> count { 0 };
};

} // namespace orva
