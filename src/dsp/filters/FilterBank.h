#pragma once

#include "dsp/filters/FilterModes.h"
#include "dsp/filters/MultiChannelFilter.h"

namespace orva
{

/** One filter, or one for each voice, whose algorithm can be exchanged while it sounds.

    Any thread may call any function. A short spin lock guards the filters; `setMode`, `prepareMode` and `selectSubType` allocate and
    free the filters outside of it, so don't call these on the audio thread.
*/
class FilterBank
{
public:
    static constexpr int maxNumVoices = 256;

    /** With one voice the bank is monophonic. It renders nothing until a mode is set. */
    explicit FilterBank (int numVoices);
    ~FilterBank();

    /** Takes an index of FilterMode. Those without a filter of their own keep the last one sounding. */
    void setMode (int newMode);
    int getMode() const noexcept        { return mode; }

    /** The same, but the present filters sound until `takeNewMode`, which may come on the audio thread: so they can fade out before. */
    void prepareMode (int newMode);
    bool hasNewMode() const noexcept    { return hasNextBank; }
    void takeNewMode() noexcept;

    /** @param subType  0 Moog, 1 ladder, 2 state variable, 4 biquad, 5 one pole, 6 phase all-pass, 7 ring modulator
        @param subMode  the index of one of its modes
    */
    void selectSubType (int subType, int subMode);

    void setSampleRate (double newSampleRate);
    void setFrequency (double hertz);
    void setQ (double newQ);
    void setGain (float factor);

    void processMonophonic (FilterRenderData&) noexcept;

    /** A voice that the bank has no filter for renders through a spare one. */
    void processVoice (int voiceIndex, FilterRenderData&) noexcept;

    void resetVoice (int voiceIndex) noexcept;
    void reset() noexcept;

    /** Chooses the voice whose modulation the curve shows: -1 is the monophonic filter. */
    void setDisplayVoice (int voiceIndex) noexcept;

    /** The curve of what is heard, or will be; all zero before a mode was chosen. */
    juce::IIRCoefficients getDisplayCoefficients() const;

private:
    struct InternalBankBase;
    template <typename T> class InternalBank;
    struct Settings { double frequency = 1000.0, q = 1.0, sampleRate = 44100.0; float gain = 1.0f; };

    std::unique_ptr<InternalBankBase> createBank (int subType) const;
    void prepareSubType (int subType, int subMode);
    void render (int voiceIndex, FilterRenderData&) noexcept;

    const int numVoices;
    std::atomic<int> mode { -1 };

    mutable juce::SpinLock lock; ///< guards all below

    Settings settings;
    float displayFrequencyModulation = 1.0f, displayGainModulation = 1.0f;
    int displayVoice = -1;

    int lastSubType = 9, lastSubMode = -1;          // that somebody has asked for
    std::unique_ptr<InternalBankBase> bank, nextBank;
    std::atomic<bool> hasNextBank { false };        // else it holds the previous one

    JUCE_DECLARE_NON_COPYABLE (FilterBank)
};

} // namespace orva
