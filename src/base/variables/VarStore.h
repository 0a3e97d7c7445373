#pragma once

#include <mutex>
#include "base/variables/GrowingList.h"
#include "base/variables/NameIndex.h"
#include "base/variables/VarSlot.h"

namespace orva
{

/** Named values that only ever grow: an entry never moves and is never removed, so that parsed scripts, the debugger and
    native code can keep pointers to it. Any thread may look up and read while another one adds. */
class VarStore
{
public:
    struct Entry
    {
        juce::Identifier name;
        VarSlot value;
    };

    int size() const noexcept                       { return entries.size(); }

    /** In the order in which they were added; the index must be below size(). */
    Entry& operator[] (int index) const noexcept    { return entries[index]; }

    /** The value of that name, or null. */
    VarSlot* find (const juce::Identifier& name) const noexcept;

    /** Adds an undefined value unless there is one. */
    VarSlot& findOrAdd (const juce::Identifier& name);

private:
    GrowingList<Entry> entries;
    NameIndex places;
    std::mutex growing;
};

} // namespace orva
