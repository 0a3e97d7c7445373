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

void SoundingVoices::add (ModulatorSynthVoice& voice) noexcept
{
    ended.remove (&voice);
    voices.insert (&voice);
}

void SoundingVoices::hasEnded (ModulatorSynthVoice& voice) noexcept
{
    if (voices.contains (&voice))
        ended.insert (&voice);
}

void SoundingVoices::removeEnded() noexcept
{
    for (auto* voice : ended)
        voices.remove (voice);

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
            if (voice->getLastSample() >= 0)
                stolen.add (voice->getVoiceBuffer(), voice->getLastSample());

            voice->resetVoice();
        }

        ++numStolen;
    }

    return numStolen;
}

} // namespace orva
