#pragma once

#include "nodes/algorithm/VoiceData.h"

namespace scriptnode
{

/** For containers whose children are prepared anew while they sound: they lose what they held, and what comes out would jump. What was heard
    last runs backwards from there, and fades out while the new sound comes in. */
class SoundJoint
{
public:
    void prepare (const PrepareSpecs&, bool isPolyphonic);
    static size_t getNumBytesFor (const PrepareSpecs&, bool isPolyphonic) noexcept;
    void reset() noexcept;

    /** `numBreaks` has changed whenever the children aren't what they were. */
    template <typename Function>
    void process (ProcessData& block, int numBreaks, Function processChildren)
    {
        auto& voice = voices.get();

        if (std::exchange (voice.numBreaks, numBreaks) != numBreaks && voice.numHeard == length)
        {
            voice.breakPosition = voice.position;
            voice.numLeft = length;
        }

        growInput (voice, block);
        processChildren (block);
        join (voice, block);
    }

private:
    struct Voice
    {
        int numBreaks = 0;
        int numHeard = 0;                   // samples of the past, as far as a fade needs them
        int numLeft = 0;                    // of the fade
        int position = 0, breakPosition = 0;
    };

    static int getLength (const PrepareSpecs&) noexcept;
    void growInput (const Voice&, ProcessData&) const noexcept;
    void join (Voice&, ProcessData&) noexcept;

    VoiceData<Voice, numPolyVoices> voices;
    const VoiceIndex* voiceIndex = nullptr;
    juce::AudioBuffer<float> past;          // of each channel, one voice after the other, in rings of two lengths
    int length = 0;
};

} // namespace scriptnode
