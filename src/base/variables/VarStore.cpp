/*
 * Finds variables by name without a lock and adds missing ones under a mutex.
 */
#include "base/variables/VarStore.h"

namespace orva
{

VarSlot* VarStore::find (const juce::Identifier& name) const noexcept
{
    const auto place = places.find (NameIndex::hashOf (name), [&] (int i) { return entries[i].name == name; });
    return place >= 0 ? &entries[place].value : nullptr;
}

VarSlot& VarStore::findOrAdd (const juce::Identifier& name)
{
    if (auto* existing = find (name))
        return *existing;

    const std::lock_guard lock (growing);

    // Another thread may have added the name while this one waited for the mutex.
    if (auto* existing = find (name))
        return *existing;

    const auto fill = [&name] (Entry& entry)
    {
        entry.name = name;
        entry.value.set (juce::var::undefined());
    };

    if (! entries.add (fill))
        throw juce::String ("Too many variables");

    const auto place = entries.size() - 1;
    // The index learns of the place last, when name and value are filled in, since `find` may run
    // at the same time.
    places.add (NameIndex::hashOf (name), place);
    return entries[place].value;
}

} // namespace orva
