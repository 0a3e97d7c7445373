#pragma once

#include "nodes/algorithm/ProcessData.h"

namespace scriptnode
{

/** The voices of a node that has a state for each. */
inline constexpr int numPolyVoices = VoiceIndex::numSlots;

/** Data that a node keeps once (NV = 1) or for each voice (NV = 256).

        VoiceData<Ramp, NV> ramps;

        ramps.prepare (specs);                             // always, in the node's own prepare
        for (auto& ramp : ramps.getChanged()) ramp = x;    // a parameter or reset
        ramps.get().next();                                // processing and events

    Before the first `prepare` there is one voice. What is set until then holds for all. */
template <typename Type, int NV>
class VoiceData
{
public:
    static_assert (NV == 1 || NV == numPolyVoices);

    VoiceData() = default;
    explicit VoiceData (const Type& initial)    { elements.fill (initial); }

    /** Types that can't be copied, since they hold a buffer or a lock, have a `copySettingsFrom`. */
    void prepare (const PrepareSpecs& specs)
    {
        if (voiceIndex == nullptr && specs.voiceIndex != nullptr)
            for (auto& element : std::span (elements).template subspan<1>())
            {
                if constexpr (std::is_copy_assignable_v<Type>)
                    element = elements.front();
                else
                    element.copySettingsFrom (elements.front());
            }

        voiceIndex = specs.voiceIndex;
    }

    /** The voice that is being rendered. */
    Type& get() noexcept                { return elements[getSlot()]; }
    const Type& get() const noexcept    { return elements[getSlot()]; }

    /** The voices that a change by this thread belongs to: the one that it renders, or else all. */
    std::span<Type> getChanged() noexcept    { return voiceIndex != nullptr ? voiceIndex->getChanged (getAll()) : getAll(); }

    /** For what depends on the specs. */
    std::span<Type> getAll() noexcept
    {
        return { elements.data(), voiceIndex != nullptr ? elements.size() : 1 };
    }

    void set (const Type& value)    { change ([&] (auto& element) { element = value; }); }

    template <typename Function>
    void change (Function&& function)
    {
        for (auto& element : getChanged())
            function (element);
    }

private:
    size_t getSlot() const noexcept
    {
        if constexpr (NV > 1)
            if (voiceIndex != nullptr)
                return static_cast<size_t> (voiceIndex->getSlot());

        return 0;
    }

    std::array<Type, NV> elements {};
    const VoiceIndex* voiceIndex = nullptr;
};

} // namespace scriptnode
