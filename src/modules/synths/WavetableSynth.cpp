#include "modules/synths/WavetableSynth.h"
#include "base/checked/CheckedInput.h"
#include "base/system/FileSearch.h"
#include "core/controller/MainController.h"
#include "core/controller/SampleManager.h"
#include "core/pools/FrontendHandler.h"
#include "core/threads/LockHelpers.h"

namespace orva
{

using Vector = juce::FloatVectorOperations;

/** The tables of one key, each scaled to its peak. */
class WavetableSound : public ModulatorSynthSound
{
public:
    /** Null when the set holds no sound. */
    static Ptr create (const juce::ValueTree& set)
    {
        const auto* data = set["data"].getBinaryData();
        const int numTables = set.getProperty ("amount", 64);
        const auto numSamples = data != nullptr ? static_cast<int> (data->getSize() / sizeof (float)) : 0;

        if (numTables <= 0 || numTables > numSamples)
            return nullptr;

        auto* sound = new WavetableSound (set["noteNumber"], numSamples / numTables);
        Ptr result (sound);
        sound->samples.resize (static_cast<size_t> (numSamples));
        data->copyTo (sound->samples.data(), 0, sound->samples.size() * sizeof (float));

        if (! std::all_of (sound->samples.begin(), sound->samples.end(), [] (float s) { return std::isfinite (s); }))
            return nullptr;

        for (int i = 0; i < numTables; ++i)
        {
            auto* table = sound->samples.data() + i * sound->tableSize;
            const auto range = Vector::findMinAndMax (table, sound->tableSize);
            const auto peak = juce::jmax (range.getEnd(), -range.getStart());

            if (peak > 0.0f)
                Vector::multiply (table, 1.0f / peak, sound->tableSize);

            sound->peaks.push_back (peak);
            sound->largestPeak = juce::jmax (sound->largestPeak, peak);
        }

        return sound->largestPeak > 0.0f ? result : nullptr;
    }

    bool appliesToNote (int note) override                  { return note == rootNote; }

    int getNumTables() const noexcept                       { return static_cast<int> (peaks.size()); }
    const float* getTable (int index) const noexcept        { return samples.data() + index * tableSize; }

    /** The level of a table in the set. */
    float getLevel (int index) const noexcept               { return peaks[static_cast<size_t> (index)] / largestPeak; }

    /** Table positions for each second. */
    double getSpeed() const noexcept                        { return tableSize * 440.0 * std::exp2 ((rootNote - 69) / 12.0); }

    const int rootNote, tableSize;

private:
    WavetableSound (int note, int size) : rootNote (note), tableSize (size) {}

    std::vector<float> samples, peaks;
    float largestPeak = 0.0f;
};

//==============================================================================
class WavetableSynthVoice : public ModulatorSynthVoice
{
public:
    explicit WavetableSynthVoice (WavetableSynth& owner) : ModulatorSynthVoice (&owner), synth (owner) {}

    void startNote (int midiNoteNumber, float velocity, juce::SynthesiserSound* newSound, int pitchWheel) override
    {
        ModulatorSynthVoice::startNote (midiNoteNumber, velocity, newSound, pitchWheel);
        sound = static_cast<WavetableSound*> (newSound);
        uptimeDelta = sound->getSpeed() / getSampleRate();
    }

    void calculateBlock (int startSample, int numSamples) override
    {
        gainIndex = -1;    // somebody may have moved the sliders
        const auto& record = synth.getOwnRecord (WavetableSynth::TableIndexModulation);
        auto place = getPlace (record.getConstantValue());

        if (const auto* indices = record.getCurrentValues())
            render (startSample, numSamples, [&] (int i) -> const Place& { return place = getPlace (indices[i]); });
        else
            render (startSample, numSamples, [&] (int) -> const Place& { return place; });

        finishMonoBlock (startSample, numSamples);

        if (synth.getLastStartedVoice() == this)
            show (place);
    }

private:
    /** A point between two neighbouring tables. */
    struct Place
    {
        const float* lower;
        const float* upper;
        float shareOfUpper, gain;
        int nearestTable;
    };

    Place getPlace (float index) noexcept
    {
        const auto position = juce::jlimit (0.0f, 1.0f, index) * static_cast<float> (sound->getNumTables() - 1);
        const auto lower = static_cast<int> (position);
        const auto upper = juce::jmin (lower + 1, sound->getNumTables() - 1);
        const auto share = position - static_cast<float> (lower);
        const auto level = sound->getLevel (lower) + share * (sound->getLevel (upper) - sound->getLevel (lower));

        return { sound->getTable (lower), sound->getTable (upper), share, level * getGain (index), share < 0.5f ? lower : upper };
    }

    /** The gain of the slider at that place. */
    float getGain (float index) noexcept
    {
        if (const auto slider = juce::jlimit (0, 127, juce::roundToInt (index * 128.0f)); slider != gainIndex)
        {
            gainIndex = slider;
            gain = synth.gains.getValue (slider);
        }

        return gain;
    }

    template <class GetPlace>
    void render (int startSample, int numSamples, GetPlace&& getPlaceAt) noexcept
    {
        const auto* pitch = getPitchValues (startSample);
        const auto size = sound->tableSize;
        auto* samples = voiceBuffer.getWritePointer (0);
        auto position = voiceUptime;

        for (int i = startSample; i < startSample + numSamples; ++i)
        {
            const Place& place = getPlaceAt (i);
            const auto point = static_cast<int> (position);
            const auto next = point + 1 < size ? point + 1 : 0;
            const auto fraction = static_cast<float> (position - point);

            const auto lower = place.lower[point] + fraction * (place.lower[next] - place.lower[point]);
            const auto upper = place.upper[point] + fraction * (place.upper[next] - place.upper[point]);
            samples[i] = place.gain * (lower + place.shareOfUpper * (upper - lower));

            position += pitch != nullptr ? uptimeDelta * *pitch++ : uptimeDelta;

            if (! (position >= 0.0 && position < size))
                position = wrap (position, size);
        }

        voiceUptime = position;
    }

    static double wrap (double position, int size) noexcept
    {
        const auto wrapped = position - std::floor (position / size) * size;
        return wrapped >= 0.0 && wrapped < size ? wrapped : 0.0;
    }

    void show (const Place& place) noexcept
    {
        synth.gains.setDisplayedIndex (gainIndex);

        if (synth.displayedNote != sound->rootNote || synth.displayedTable != place.nearestTable)
        {
            synth.displayedNote = sound->rootNote;
            synth.displayedTable = place.nearestTable;
            synth.waveformHasChanged();
        }
    }

    WavetableSynth& synth;
    const WavetableSound* sound = nullptr;    // held by the base as long as the voice plays it
    int gainIndex = -1;
    float gain = 1.0f;
};

//==============================================================================
const Attribute WavetableSynth::attributes[]
{
    { HqMode,          "HqMode",          0.0f, attribute::onAtOne<&WavetableSynth::hqMode> },
    { LoadedBankIndex, "LoadedBankIndex", 0.0f, attribute::number<&WavetableSynth::loadedBankIndex> }
};

WavetableSynth::WavetableSynth (MainController* controller, const juce::String& id, int numVoices)
    : ModulatorSynth (controller, id, numVoices), SliderPackProcessor ("SliderPackData"), gains (&controller->getControlUndoManager(), &controller->getUIUpdater())
{
    modChains.addChain (*this, "Table Index");
    finaliseModulationChains();
    getOwnRecord (TableIndexModulation).expandVoiceValues = true;
    getOwnRecord (TableIndexModulation).getChain().setColour (juce::Colour (0xff4d54b3));

    addAttributes (attributes);
    editorStateIds.add ("TableIndexChainShown");
    gains.setRange (0.0, 1.0, 0.01);
    gains.setNumSliders (128);

    for (int i = 0; i < numVoices; ++i)
        addVoice (new WavetableSynthVoice (*this));

    insertDefaultEnvelope();
}

//==============================================================================
void WavetableSynth::attributeChanged (int index)
{
    if (index != LoadedBankIndex)
        return;

    getMainController()->getKillStateHandler().deferToThread (this, [] (Processor* p)
    {
        static_cast<WavetableSynth*> (p)->loadBank();
        return SafeFunctionCall::Status::OK;
    }, KillStateHandler::TargetThread::SampleLoadingThread);
}

WavetableSynth::SoundList WavetableSynth::createSounds (const juce::ValueTree& bank)
{
    SoundList newSounds;

    for (const auto& set : bank)
        if (auto sound = WavetableSound::create (set))
            newSounds.add (sound.get());

    return newSounds;
}

/** The instrument's own banks have the same index for every user. */
WavetableSynth::SoundList WavetableSynth::readBank() const
{
    auto& fileHandler = getMainController()->getSampleManager().getFileHandler();
    const auto& ownBanks = fileHandler.getEmbeddedWavetables();
    const auto index = loadedBankIndex - 1;

    if (index < ownBanks.getNumChildren())
        return createSounds (ownBanks.getChild (index));

    auto files = findFiles (fileHandler.getSubDirectory (FileHandlerBase::AudioFiles), true, "*.owt");
    files.sort();
    const auto file = files[index - ownBanks.getNumChildren()];

    if (file == juce::File())
        return {};

    juce::MemoryBlock data;
    checked::readFile (file, data);
    auto newSounds = createSounds (checked::readValueTree (data));

    if (newSounds.isEmpty())
        getMainController()->postOverlayMessage (OverlayMessageBroadcaster::CustomError, "The wavetables in " + file.getFullPathName() + " can't be read.");

    return newSounds;
}

void WavetableSynth::loadBank()
{
    auto newSounds = readBank();

    {
        const juce::ScopedLock displays (soundLock);
        const LockHelpers::SafeLock lock (getMainController(), LockHelpers::Type::AudioLock, isInAudioTree());
        sounds.swapWith (newSounds);
    }

    waveformHasChanged();
}

WaveformBroadcaster::WaveformValues WavetableSynth::getWaveformTableValues (int)
{
    const juce::ScopedLock lock (soundLock);
    displayedValues.clear();

    for (auto* s : sounds)
    {
        const auto& sound = static_cast<const WavetableSound&> (*s);

        if (sound.rootNote == displayedNote && displayedTable < sound.getNumTables())
            displayedValues.assign (sound.getTable (displayedTable), sound.getTable (displayedTable) + sound.tableSize);
    }

    return { displayedValues.data(), static_cast<int> (displayedValues.size()), 1.0f };
}

} // namespace orva
