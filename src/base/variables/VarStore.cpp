#include "base/variables/VarStore.h"

namespace orva
{

VarSlot* VarStore::find (const juce::Identifier& name) const noexcept
{
    for (int i = 0, n = size(); i < n; ++i)
        if (auto& entry = (*this)[i]; entry.name == name)
            return &entry.value;

    return nullptr;
}

VarSlot& VarStore::findOrAdd (const juce::Identifier& name)
{
    if (auto* existing = find (name))
        return *existing;

    const std::lock_guard lock (growing);

    if (auto* existing = find (name))
        return *existing;

    const auto index = count.load();
    const auto chunk = highestBit (static_cast<unsigned> (index) + firstChunkSize) - firstChunkBit;

    if (chunk >= maxChunks)
        throw juce::String ("Too many variables");

    if (chunks[chunk] == nullptr)
        chunks[chunk].reset (new Entry[firstChunkSize << chunk]);

    auto& entry = (*this)[index];
    entry.name = name;
    entry.value.set (juce::var::undefined());
    count.store (index + 1, std::memory_order_release);
    return entry.value;
}

} // namespace orva
