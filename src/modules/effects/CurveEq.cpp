/*
 * Runs the sound through a list of filter bands, one after the other, and keeps the result for a
 * spectrum display. Parameters are numbered through all bands, and withBand() finds the right one
 * under a spin lock. Values are stored in the band by any thread and passed on to its filter when
 * the next block starts. The audio thread goes through the list without the spin lock, so whatever
 * changes the list goes through changeBands(), which takes the audio lock too.
 */
#include "modules/effects/CurveEq.h"
#include "core/controller/MainController.h"
#include "core/threads/LockHelpers.h"
#include "core/tree/Attribute.h"
#include "core/tree/ProcessorDocumentation.h"

namespace orva
{

/** Any thread sets the values; the audio thread hands them to its filter. */
class CurveEq::Band
{
public:
    explicit Band (double sampleRate)
    {
        filter.setSmoothingTime (0.015);
        filter.setFramesPerRefresh (2);     // the whole sound ticks otherwise when a tone control jumps
        setSampleRate (sampleRate);
    }

    // The gain is kept as a factor and turned back into decibels here, so 6 dB is stored as about
    // 2 and read as 6 again.
    float getValue (int parameter) const noexcept
    {
        switch (parameter)
        {
            case Gain:     return juce::Decibels::gainToDecibels (gain.get());
            case Freq:     return frequency;
            case Q:        return q;
            case Enabled:  return enabled ? 1.0f : 0.0f;
            default:       return static_cast<float> (type.get());
        }
    }

    // Limits are applied before a value is stored, so the audio thread and getCoefficients() read
    // limited ones. What isn't one of the named parameters is taken as the type.
    void setValue (int parameter, float value) noexcept
    {
        switch (parameter)
        {
            case Gain:     gain = static_cast<float> (limitGain (juce::Decibels::decibelsToGain (value))); break;
            case Freq:     frequency = static_cast<float> (limitFrequency (value)); break;
            case Q:        q = static_cast<float> (limitQ (value)); break;
            case Enabled:  enabled = value >= 0.5f; break;
            default:       type = attribute::toInt (value); break;
        }
    }

    // Worked out from the stored values and not from the filter, which belongs to the audio
    // thread. A curve drawn from it thus shows the target, not a glide.
    juce::IIRCoefficients getCoefficients (double sampleRate) const
    {
        return MultiChannelFilter<StaticBiquadSubType>::getShape ({ sampleRate, frequency, q, gain, type });
    }

    //==============================================================================
    void setSampleRate (double newSampleRate) noexcept
    {
        filter.setSampleRate (newSampleRate);
        // 20 ms, or 960 samples at 48 kHz.
        fadeLength = static_cast<int> (0.02 * newSampleRate);
    }

    void process (juce::AudioBuffer<float>& buffer, juce::AudioBuffer<float>& scratch, int startSample, int numSamples) noexcept
    {
        passSettingsOn();
        hasPlayed = true;

        // A change during a fade has to wait, as there is just one previous filter to fade from.
        // It isn't lost: the state is compared again in each block, and the latest one wins.
        if (const auto next = getState(); next != state && ! fade.isRamping())
            startFadeTo (next);

        // A band that is off and not fading leaves the buffer untouched.
        if (fade.isRamping())
            processWithFade (buffer, scratch, startSample, numSamples);
        else if (state != off)
            filterInPlace (filter, buffer, startSample, numSamples);
    }

    void clear() noexcept
    {
        filter.reset();
        previousFilter.reset();
    }

    /** Is as it is set at present, without a glide. One that has never played fades in, as since the first version. */
    void settle() noexcept
    {
        passSettingsOn();

        // The state is still off here, so the first process() sees a change and starts the fade.
        if (! hasPlayed)
            return;

        state = getState();

        if (state != off)
            filter.setType (state);

        filter.reset();
        // Ends a fade that was under way, else the band would go on mixing in its previous filter.
        fade.jumpTo (1.0f);
    }

private:
    void passSettingsOn() noexcept
    {
        filter.setFrequency (frequency);
        filter.setQ (q);
        filter.setGain (gain);
    }

    // Lies below all types, since getState() lifts a negative type to 0. A band with type -3 that
    // is enabled therefore sounds as type 0 and isn't mistaken for one that is off.
    static constexpr int off = -1;

    /** The type that sounds, or off. */
    int getState() const noexcept    { return enabled ? juce::jmax (0, type.get()) : off; }

    /** Another type, or the way from or to none, is faded in. */
    void startFadeTo (int newState) noexcept
    {
        // The copy takes the filter's memory along, so the old sound continues without a break
        // while the new filter starts from an empty one.
        previousFilter = filter;
        previousState = std::exchange (state, newState);
        // Off is no type the filter could be given, so it gets 0; processWithFade() doesn't run it
        // in that case.
        filter.setType (juce::jmax (0, state));
        filter.reset();
        fade.jumpTo (0.0f);
        fade.rampTo (1.0f, fadeLength);
    }

    // Needs the scratch buffer to reach as far as the block does, because both are addressed from
    // the same start sample.
    void processWithFade (juce::AudioBuffer<float>& buffer, juce::AudioBuffer<float>& previous, int startSample, int numSamples) noexcept
    {
        // Taken before the new filter overwrites the buffer. If the band was off, this plain copy
        // is what the fade starts from.
        for (int c = 0; c < 2; ++c)
            previous.copyFrom (c, startSample, buffer, c, startSample, numSamples);

        if (previousState != off)
            filterInPlace (previousFilter, previous, startSample, numSamples);

        if (state != off)
            filterInPlace (filter, buffer, startSample, numSamples);

        for (int i = startSample; i < startSample + numSamples; ++i)
        {
            const auto share = fade.next();

            // Goes in a straight line from old to new: with 0.8 before, 0.4 now and a share of
            // 0.25 the result is 0.7.
            for (int c = 0; c < 2; ++c)
                buffer.setSample (c, i, previous.getSample (c, i) + share * (buffer.getSample (c, i) - previous.getSample (c, i)));
        }
    }

    using Filter = MultiChannelFilter<StaticBiquadSubType>;

    static void filterInPlace (Filter& filter, juce::AudioBuffer<float>& buffer, int startSample, int numSamples) noexcept
    {
        FilterRenderData data { buffer, startSample, numSamples };
        filter.processBlock (data);
    }

    Relaxed<float> gain { 1.0f }, frequency { 1000.0f }, q { 1.0f };    // the gain is a factor
    Relaxed<bool> enabled { true };
    Relaxed<int> type { 0 };

    // Audio thread
    Filter filter, previousFilter;
    int state = off, previousState = off, fadeLength = 0;
    LinearRamp<float> fade { 1.0f };
    // Set by the first block and never taken back; settle() tells a new band by it.
    bool hasPlayed = false;
};

//==============================================================================
CurveEq::CurveEq (MainController* controller, const juce::String& id) : MasterEffectProcessor (controller, id)
{
    // The order counts: a name's position is its parameter number, and the help texts in
    // createDocumentation() are matched by the same position.
    parameterNames.addArray ({ "Gain", "Freq", "Q", "Enabled", "Type", "BandOffset" });
    modChains.finalise();
}

// Defined here, where Band is complete, since the list owns its bands.
CurveEq::~CurveEq() = default;

std::unique_ptr<ProcessorDocumentation> CurveEq::createDocumentation() const
{
    static constexpr const char* helpTexts[]
    {
        "The gain in decibels if supported from the filter type.",
        "The frequency in Hz.",
        "The bandwidth of the filter if supported.",
        "the state of the filter band.",
        "the filter type of the filter band.",
        "the offset that can be used to get the desired formula."
    };

    auto documentation = std::make_unique<ProcessorDocumentation>();
    documentation->title = getName();
    documentation->description = getDescription();

    for (int i = 0; i < parameterNames.size(); ++i)
        documentation->parameters.push_back ({ i, parameterNames[i], parameterNames[i].toString(), helpTexts[i] });

    return documentation;
}

/** Calls the function with the band of a parameter, if there is one. */
template <typename Function>
void CurveEq::withBand (int parameterIndex, Function&& function) const
{
    // Held while the function runs, so that the band can't be removed meanwhile. The function has
    // to be short and must not ask for this lock again, as a spin lock isn't re-entrant.
    const juce::SpinLock::ScopedLockType sl (bandLock);

    // The test for negative numbers is needed because the division rounds towards zero: -1 would
    // otherwise end up at band 0.
    if (parameterIndex >= 0 && parameterIndex / BandOffset < static_cast<int> (bands.size()))
        function (*bands[static_cast<size_t> (parameterIndex / BandOffset)]);
}

float CurveEq::getAttribute (int index) const
{
    // Stays 0 if there is no such band.
    float value = 0.0f;
    withBand (index, [&] (const Band& band) { value = band.getValue (index % BandOffset); });
    return value;
}

void CurveEq::setInternalAttribute (int index, float value)
{
    withBand (index, [=] (Band& band) { band.setValue (index % BandOffset, value); });
}

//==============================================================================
int CurveEq::getNumFilterBands() const
{
    const juce::SpinLock::ScopedLockType sl (bandLock);
    return static_cast<int> (bands.size());
}

std::unique_ptr<CurveEq::Band> CurveEq::createBand() const
{
    // Before the first prepareToPlay() no rate is known, so 44100 stands in until that call sets
    // the real one.
    return std::make_unique<Band> (getSampleRate() > 0.0 ? getSampleRate() : 44100.0);
}

/** The function changes the list while nobody reads it: no work but moving pointers. */
template <typename Function>
void CurveEq::changeBands (Function&& function)
{
    // Two locks for two kinds of reader: the audio lock keeps out the audio thread, which uses the
    // list without bandLock, and bandLock keeps out the threads that read or set parameters.
    const LockHelpers::SafeLock audioLock (getMainController(), LockHelpers::Type::AudioLock, isInAudioTree());
    const juce::SpinLock::ScopedLockType sl (bandLock);
    function();
}

void CurveEq::addFilterBand (double hertz, float gainInDecibels)
{
    auto band = createBand();
    band->setValue (Gain, gainInDecibels);
    band->setValue (Freq, static_cast<float> (hertz));
    band->setValue (Type, 4.0f);

    BandList longerList;
    // The memory is reserved before the locks are taken, so that appending the band needs no
    // allocation while the audio thread may be waiting.
    longerList.reserve (static_cast<size_t> (getNumFilterBands() + 1));

    changeBands ([&]
    {
        std::move (bands.begin(), bands.end(), std::back_inserter (longerList));
        longerList.push_back (std::move (band));
        // The old, now empty list moves to the local variable and is freed after the locks are
        // released.
        std::swap (bands, longerList);
    });

    sendChangeMessage();
}

void CurveEq::removeFilterBand (int index)
{
    // Declared outside the function so that the band is deleted after the locks are gone; under
    // them just pointers move.
    std::unique_ptr<Band> removed;

    changeBands ([&]
    {
        // An index without a band removes nothing, though listeners are told all the same.
        if (juce::isPositiveAndBelow (index, bands.size()))
        {
            removed = std::move (bands[static_cast<size_t> (index)]);
            bands.erase (bands.begin() + index);
        }
    });

    sendChangeMessage();
}

juce::IIRCoefficients CurveEq::getBandCoefficients (int index) const
{
    juce::IIRCoefficients coefficients;
    const auto sampleRate = getSampleRate() > 0.0 ? getSampleRate() : 44100.0;
    withBand (index * BandOffset, [&] (const Band& band) { coefficients = band.getCoefficients (sampleRate); });
    return coefficients;
}

void CurveEq::enableSpectrum (bool shouldBeEnabled)
{
    // Size 0 means switched off, and exportAsValueTree() reads the switch back from the size.
    ringBuffer.setSize (shouldBeEnabled ? spectrumSize : 0);
}

//==============================================================================
juce::ValueTree CurveEq::exportAsValueTree() const
{
    auto tree = MasterEffectProcessor::exportAsValueTree();
    const auto numBands = getNumFilterBands();
    tree.setProperty ("NumFilters", numBands, nullptr);

    for (int i = 0; i < numBands * BandOffset; ++i)
        saveAttribute (tree, "Band" + juce::String (i), i);

    tree.setProperty ("FFTEnabled", ringBuffer.getSize() != 0, nullptr);
    return tree;
}

void CurveEq::restoreFromValueTree (const juce::ValueTree& tree)
{
    MasterEffectProcessor::restoreFromValueTree (tree);

    // A damaged number can't ask for more bands than the tree has room to describe.
    BandList restored (static_cast<size_t> (juce::jlimit (0, tree.getNumProperties(), static_cast<int> (tree["NumFilters"]))));

    // The list starts with null pointers, and the loop below relies on each being filled.
    for (auto& band : restored)
        band = createBand();

    for (int i = 0; i < static_cast<int> (restored.size()) * BandOffset; ++i)
    {
        // A missing property reads as 0, and so does a value that isn't finite. setValue() then
        // applies its limits, so a damaged tree can't put a NaN into a filter.
        const auto value = static_cast<float> (tree["Band" + juce::String (i)]);
        restored[static_cast<size_t> (i / BandOffset)]->setValue (i % BandOffset, std::isfinite (value) ? value : 0.0f);
    }

    // The bands are complete before they are swapped in. The former ones are deleted at the end of
    // this method, outside the locks.
    changeBands ([&] { std::swap (bands, restored); });
    enableSpectrum (tree["FFTEnabled"]);
    sendSynchronousChangeMessage();
}

//==============================================================================
void CurveEq::clearTail()
{
    for (auto& band : bands)
        band->clear();
}

// Called after a rest, when gliding from the old values would be heard as a change nobody made.
void CurveEq::endRest()
{
    for (auto& band : bands)
        band->settle();
}

void CurveEq::prepareToPlay (double newSampleRate, int samplesPerBlock)
{
    MasterEffectProcessor::prepareToPlay (newSampleRate, samplesPerBlock);

    if (newSampleRate <= 0.0)
        return;

    // Has the block length because a band that fades keeps its previous sound in it. One buffer
    // does for all bands, as they run in turn.
    scratchBuffer.setSize (2, samplesPerBlock);
    // The list stays as it is, but the locks keep a filter from running while its rate and fade
    // length change.
    changeBands ([&]
    {
        for (auto& band : bands)
            band->setSampleRate (newSampleRate);
    });
}

void CurveEq::processStereo (juce::AudioBuffer<float>& buffer, int startSample, int numSamples)
{
    for (auto& band : bands)
        band->process (buffer, scratchBuffer, startSample, numSamples);

    // Written after the last band, so the spectrum shows the sound with the equaliser applied.
    ringBuffer.write (buffer.getReadPointer (0, startSample), buffer.getReadPointer (1, startSample), numSamples);
}

} // namespace orva
