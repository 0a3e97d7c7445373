#include "core/synth/SoundingVoices.h"

#include "core/synth/ModulatorSynthVoice.h"

namespace orva
{

void SoundingVoices::clear() noexcept
{
    voices.clear();
    ended.clear();
    stolen.clear();
}

/** The others keep their order: the first of them is the oldest, also among notes that began together. */
template <typename Function>
static void removeFrom (FixedPointerSet<ModulatorSynthVoice, SoundingVoices::maxVoices>& voices, Function&& isToBeRemoved) noexcept
{
    voices.truncate (static_cast<int> (std::remove_if (voices.begin(), voices.end(), isToBeRemoved) - voices.begin()));
}

void SoundingVoices::add (ModulatorSynthVoice& voice) noexcept
{
    if (ended.remove (&voice))
        removeFrom (voices, [&] (auto* v) { return v == &voice; });

    voices.insert (&voice);
}

void SoundingVoices::hasEnded (ModulatorSynthVoice& voice) noexcept
{
    if (voices.contains (&voice))
        ended.insert (&voice);
}

void SoundingVoices::removeEnded() noexcept
{
    if (ended.isEmpty())
        return;

    removeFrom (voices, [this] (auto* voice) { return ended.contains (voice); });
    ended.clear();
}

bool SoundingVoices::makeRoom (int numToStart, int limit)
{
    auto numFree = limit + ended.size() - voices.size();
    auto hasStolen = false;

    while (numFree <= numToStart)
    {
        const auto numStolen = steal (numFree != 0);

        if (numStolen == 0)
            break;

        numFree += numStolen;
        hasStolen = true;
    }

    return hasStolen;
}

int SoundingVoices::steal (bool withFade)
{
    for (const auto releasedOnly : { true, false })
    {
        ModulatorSynthVoice* oldest = nullptr;

        for (auto* voice : voices)
        {
            if (! voice->isSounding() || (releasedOnly && ! voice->isReleased()))
                continue;

            if (! voice->isBeingKilled())
            {
                if (oldest == nullptr || voice->getStartUptime() < oldest->getStartUptime())
                    oldest = voice;
            }
            else if (! withFade)
            {
                return stealNote (*voice, false);
            }
        }

        if (oldest != nullptr)
            return stealNote (*oldest, withFade);
    }

    for (auto* voice : voices)
        if (voice->isSounding() && voice->isBeingKilled())
            return stealNote (*voice, false);

    return 0;
}

int SoundingVoices::stealNote (const ModulatorSynthVoice& stolenVoice, bool withFade)
{
    const auto event = stolenVoice.getCurrentEvent();
    int numStolen = 0;

    for (auto* voice : voices)
    {
        if (! voice->isSounding() || voice->getCurrentEvent() != event)
            continue;

        if (withFade)
        {
            voice->kill();
        }
        else
        {
            voice->wake();

            if (voice->getLastSample() >= 0)
                stolen.add (voice->getVoiceBuffer(), voice->getLastSample());

            voice->resetVoice();
        }

        ++numStolen;
    }

    return numStolen;
}

} // namespace orva
