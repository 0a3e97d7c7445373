#pragma once

#include "core/modulation/Modulation.h"

namespace orva
{

/** A modulation with values per voice, started and stopped with the voice. Audio thread. */
class VoiceModulation : public virtual Modulation
{
public:
    explicit VoiceModulation (int numVoices) noexcept : Modulation (GainMode), voiceCount (numVoices) {}

    /** Returns the raw value that the voice starts with. */
    virtual float startVoice (int voiceIndex) = 0;
    virtual void stopVoice (int voiceIndex) = 0;
    virtual void allNotesOff();

    const int voiceCount;

    int lastStartedVoice = 0;
    int currentVoice = -1;    // -1 while no voice is being rendered
};

} // namespace orva
