#pragma once

#include <atomic>
#include <cstdint>
#include <juce_core/juce_core.h>

namespace orva
{

/** Asks a question about an object's class once and remembers the answer for all objects of that class: dynamic casts are
    far too slow for the script interpreter's inner loop. `classify` answers with up to 16 bits. */
template <std::uint16_t (*classify) (const juce::ReferenceCountedObject&)>
std::uint16_t classBitsOf (const juce::ReferenceCountedObject& object) noexcept
{
    constexpr unsigned size = 256, answerBits = 16;
    static std::atomic<std::uint64_t> answers[size];    // address of the virtual table, then the answer

    const auto table = *reinterpret_cast<const std::uintptr_t*> (&object);
    auto& slot = answers[((table >> 3) ^ (table >> 11)) % size];
    const auto known = slot.load (std::memory_order_relaxed);

    if ((known >> answerBits) == table)
        return static_cast<std::uint16_t> (known);

    const auto answer = classify (object);
    slot.store ((static_cast<std::uint64_t> (table) << answerBits) | answer, std::memory_order_relaxed);
    return answer;
}

} // namespace orva
