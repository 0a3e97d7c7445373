#pragma once

#include "base/data/FixedPointerSet.h"
#include "core/synth/StolenVoiceFade.h"

namespace orva
{

class ModulatorSynthVoice;

/** The voices of a synthesiser that sound, and which of them end when there is no room for new notes.

    It belongs to the audio thread; others may ask how many there are. */
class SoundingVoices
{
public:
    static constexpr int maxVoices = 256;

    void prepare (double sampleRate) noexcept       { stolen.prepare (sampleRate); }
    void clear() noexcept;

    void add (ModulatorSynthVoice&) noexcept;

    /** It stays among the others, which somebody may be going through, until `removeEnded`. */
    void hasEnded (ModulatorSynthVoice&) noexcept;
    void removeEnded() noexcept;

    /** Ends the oldest note, a released one if there is any: at once, or with its kill fade. Returns the number of its voices. */
    int steal (bool withFade);

    /** Frees one voice more than new notes need: the next note then finds a free one while that voice still fades.
        Returns whether any was stolen. */
    bool makeRoom (int numToStart, int limit);

    /** Adds the fades of voices that were ended at once. */
    void addStolen (juce::AudioBuffer<float>& output, int startSample, int numSamples) noexcept     { stolen.addTo (output, startSample, numSamples); }

    int count() const noexcept                      { return juce::jmax (0, voices.size() - ended.size()); }        // both may change meanwhile
    int size() const noexcept                       { return voices.size(); }
    bool isEmpty() const noexcept                   { return voices.isEmpty(); }
    ModulatorSynthVoice* const* begin() const noexcept      { return voices.begin(); }
    ModulatorSynthVoice* const* end() const noexcept        { return voices.end(); }

private:
    int stealNote (const ModulatorSynthVoice&, bool withFade);

    FixedPointerSet<ModulatorSynthVoice, maxVoices> voices, ended;
    StolenVoiceFade stolen;
};

} // namespace orva
