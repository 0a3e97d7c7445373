#include "nodes/algorithm/VoiceData.h"

#include <doctest/doctest.h>
#include <thread>

using namespace scriptnode;

TEST_CASE ("A change reaches the voice that its thread renders, or else all voices")
{
    NetworkThreads threads (true);
    VoiceData<int, numPolyVoices> data;

    const auto getVoice = [&] (int voice)
    {
        const ScopedVoice scope (threads, voice);
        return data.get();
    };

    data.set (1);
    data.prepare ({ 2, 64, 44100.0, &threads.voiceIndex });
    CHECK (getVoice (0) == 1);
    CHECK (getVoice (255) == 1);

    {
        const ScopedVoice scope (threads, 5);
        data.set (2);
        CHECK (data.getChanged().size() == 1);
    }

    CHECK (getVoice (5) == 2);
    CHECK (getVoice (6) == 1);

    data.prepare ({ 2, 64, 48000.0, &threads.voiceIndex });
    CHECK (getVoice (5) == 2);

    data.set (3);
    CHECK (getVoice (5) == 3);
    CHECK (getVoice (255) == 3);
    CHECK (getVoice (300) == 3);
}

TEST_CASE ("A graph with one voice uses one place, whoever changes it")
{
    NetworkThreads threads (false);
    VoiceData<int, numPolyVoices> data;
    data.prepare ({ 2, 64, 44100.0, &threads.voiceIndex });
    data.set (1);

    const ScopedVoice scope (threads, 0);
    CHECK (data.get() == 1);
    data.set (2);
    CHECK (data.get() == 2);
}
