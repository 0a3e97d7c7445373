/*
 * Keeps the hashes of names in an open-addressed table. The lower half of an entry holds place +
 * 1, so that 0 marks a free slot. Readers take no lock: entries and tables are published by
 * release stores, and a replaced table stays alive behind its successor until take empties the
 * index.
 */
#include "base/variables/NameIndex.h"

namespace orva
{

std::uint32_t NameIndex::hashOf (juce::StringRef text) noexcept
{
    std::uint64_t hash = 0xcbf29ce484222325u;

    for (auto* c = text.text.getAddress(); *c != 0; ++c)
        hash = (hash ^ static_cast<unsigned char> (*c)) * 0x100000001b3u;

    return static_cast<std::uint32_t> (hash ^ (hash >> 32));
}

std::unique_ptr<NameIndex::Table> NameIndex::take() noexcept
{
    numEntries = 0;
    return std::unique_ptr<Table> (table.exchange (nullptr));
}

bool NameIndex::isFull() const noexcept
{
    const auto* current = table.load (std::memory_order_relaxed);
    // With 16 slots the ninth name asks for a larger table, so half stay free and a search reaches
    // an empty slot.
    return current == nullptr || static_cast<std::uint32_t> (numEntries) > current->mask / 2;
}

std::unique_ptr<NameIndex::Table> NameIndex::makeTable (int numNames)
{
    // Nine names give 16 * 4 = 64 slots.
    const auto size = static_cast<std::uint32_t> (juce::nextPowerOfTwo (juce::jmax (4, numNames))) * 4;
    return std::make_unique<Table> (Table { size - 1, std::make_unique<std::atomic<std::uint64_t>[]> (size), nullptr });
}

void NameIndex::growTo (std::unique_ptr<Table> larger) noexcept
{
    auto* old = table.load (std::memory_order_relaxed);

    // Another thread may have grown the index while this table was being made; the new one is then
    // dropped.
    if (old != nullptr && old->mask >= larger->mask)
        return;

    for (std::uint32_t i = 0; old != nullptr && i <= old->mask; ++i)
        if (const auto entry = old->entries[i].load (std::memory_order_relaxed); entry != 0)
            put (*larger, entry);

    larger->smaller.reset (old);
    table.store (larger.release(), std::memory_order_release);
}

void NameIndex::addWithoutGrowing (std::uint32_t hash, int place) noexcept
{
    put (*table.load (std::memory_order_relaxed), static_cast<std::uint64_t> (hash) << 32 | static_cast<std::uint32_t> (place + 1));
    ++numEntries;
}

void NameIndex::put (Table& target, std::uint64_t entry) noexcept
{
    auto i = hashOf (entry) & target.mask;

    while (target.entries[i].load (std::memory_order_relaxed) != 0)
        i = (i + 1) & target.mask;

    target.entries[i].store (entry, std::memory_order_release);
}

} // namespace orva
