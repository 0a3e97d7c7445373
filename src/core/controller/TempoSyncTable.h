#pragma once

#include <algorithm>
#include <array>
#include <string_view>

namespace orva
{

/** The note lengths that tempo-synced modules offer, by index. D marks dotted notes, T triplets. */
struct TempoSyncTable
{
    struct Entry
    {
        const char* name;
        float quarterNotes;
    };

    static constexpr std::array<Entry, 19> entries
    { {
        { "1/1", 4.0f },
        { "1/2D", 3.0f },       { "1/2", 2.0f },        { "1/2T", 4.0f / 3.0f },
        { "1/4D", 1.5f },       { "1/4", 1.0f },        { "1/4T", 2.0f / 3.0f },
        { "1/8D", 0.75f },      { "1/8", 0.5f },        { "1/8T", 1.0f / 3.0f },
        { "1/16D", 0.375f },    { "1/16", 0.25f },      { "1/16T", 1.0f / 6.0f },
        { "1/32D", 0.1875f },   { "1/32", 0.125f },     { "1/32T", 1.0f / 12.0f },
        { "1/64D", 0.09375f },  { "1/64", 0.0625f },    { "1/64T", 1.0f / 24.0f }
    } };

    static constexpr int size = (int) entries.size();

    static constexpr int quarterNote = 5;

    /** An index above the table stands for a quarter note, a negative one for the first entry. */
    static constexpr const Entry& getEntry (int index) noexcept
    {
        return entries[(size_t) (index < 0 ? 0 : index >= size ? quarterNote : index)];
    }

    /** Any text that is no name stands for a quarter note. */
    static constexpr int getIndex (std::string_view name) noexcept
    {
        const auto found = std::find_if (entries.begin(), entries.end(), [name] (const Entry& entry) { return name == entry.name; });
        return found != entries.end() ? (int) (found - entries.begin()) : quarterNote;
    }

    /** A tempo of 0 or less counts as 120. */
    static constexpr double getSeconds (double beatsPerMinute, int index) noexcept
    {
        return 60.0 / (beatsPerMinute > 0.0 ? beatsPerMinute : 120.0) * getEntry (index).quarterNotes;
    }
};

} // namespace orva
