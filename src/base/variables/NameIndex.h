#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <juce_core/juce_core.h>

namespace orva
{

/** Finds a name in a list as quickly among thousands as among ten. The list itself keeps the names:

        const auto place = index.find (NameIndex::hashOf (name), [&] (int i) { return list[i].name == name; });

    Any thread may look while another one adds. Add each name only once. */
class NameIndex
{
public:
    NameIndex() = default;
    ~NameIndex()                                    { clear(); }

    static std::uint32_t hashOf (const juce::Identifier& name) noexcept
    {
        // Equal identifiers share one text.
        return static_cast<std::uint32_t> ((reinterpret_cast<std::uintptr_t> (name.getCharPointer().getAddress()) * 0x9e3779b97f4a7c15u) >> 32);
    }

    static std::uint32_t hashOf (juce::StringRef text) noexcept;

    /** The place of the name, or -1. */
    template <typename HasName>
    int find (std::uint32_t hash, HasName&& hasName) const noexcept
    {
        const auto* current = table.load (std::memory_order_acquire);

        if (current == nullptr)
            return -1;

        for (auto i = hash;; ++i)
        {
            const auto entry = current->entries[i & current->mask].load (std::memory_order_acquire);

            if (entry == 0)
                return -1;

            if (const auto place = placeOf (entry); hashOf (entry) == hash && hasName (place))
                return place;
        }
    }

    /** Only a single thread at a time may add. */
    void add (std::uint32_t hash, int place)
    {
        if (isFull())
            growTo (makeTable (numEntries + 1));

        addWithoutGrowing (hash, place);
    }

    /** Nobody may be looking. */
    void clear() noexcept                           { take(); }

    //==============================================================================
    // For those who add under a lock that isn't held while memory is allocated or freed

    struct Table
    {
        std::uint32_t mask;
        std::unique_ptr<std::atomic<std::uint64_t>[]> entries;      // hash and place + 1; at least half of them are 0
        std::unique_ptr<Table> smaller;                             // somebody may still be looking there
    };

    /** The next name needs a larger table. */
    bool isFull() const noexcept;

    static std::unique_ptr<Table> makeTable (int numNames);
    std::unique_ptr<Table> take() noexcept;
    void growTo (std::unique_ptr<Table>) noexcept;
    void addWithoutGrowing (std::uint32_t hash, int place) noexcept;

private:
    static std::uint32_t hashOf (std::uint64_t entry) noexcept      { return static_cast<std::uint32_t> (entry >> 32); }
    static int placeOf (std::uint64_t entry) noexcept               { return static_cast<int> (static_cast<std::uint32_t> (entry)) - 1; }
    static void put (Table&, std::uint64_t entry) noexcept;

    std::atomic<Table*> table { nullptr };
    int numEntries = 0;

    JUCE_DECLARE_NON_COPYABLE (NameIndex)
};

} // namespace orva
