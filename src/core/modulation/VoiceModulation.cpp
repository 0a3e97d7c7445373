#include "core/modulation/VoiceModulation.h"

namespace orva
{

void VoiceModulation::allNotesOff()
{
    for (int i = 0; i < voiceCount; ++i)
        stopVoice (i);
}

} // namespace orva
