#pragma once

#include <unordered_map>
#include "base/notices/GroupedTimer.h"
#include "base/notices/SafeChangeBroadcaster.h"
#include "core/pools/PoolBase.h"
#include "core/pools/PoolReference.h"
#include "sampler/streaming/StreamingSamplerSound.h"

namespace orva
{

/** The streaming sounds and monoliths of one file handler. Samplers that play the same sample share its sound.

    Sounds are loaded on the sample-loading thread; everything else may be called by any thread but the audio thread.
    The pool lets go of what nobody else uses within a third of a second. Its change message tells pool views. */
class ModulatorSamplerSoundPool : public StreamingSamplerSoundPool,
                                  public SafeChangeBroadcaster,
                                  public PoolBase
{
public:
    ModulatorSamplerSoundPool (MainController*, FileHandlerBase*);
    ~ModulatorSamplerSoundPool() override;

    //==============================================================================
    struct SharedSound
    {
        StreamingSamplerSound::Ptr sound;
        bool isDuplicate = false;       // it was loaded already
    };

    /** Gives the sound that was loaded for the same reference, monolith and settings, or else has a new one made.
        The settings are a hash of all that changes the loaded audio: the sample's range, loop and crossfade, and the version of its file. */
    SharedSound getSound (const Reference&, const OlacMonolithInfo*, juce::int64 settings,
                          const std::function<StreamingSamplerSound::Ptr()>& createSound);

    /** When off, each sample gets a sound of its own. */
    void setAllowDuplicateSamples (bool shouldShare) noexcept   { allowDuplicateSamples = shouldShare; }

    /** The bytes that sounds hold in memory; 0 while samples are being loaded. */
    juce::int64 getPreloadMemoryUsage() const;

    //==============================================================================
    /** The loaded monolith that a reference like "Piano/Sustain" stands for, if the map's samples are in it, or null. */
    OlacMonolithInfo::Ptr findMonolith (const juce::String& monolithReference, const juce::ValueTree& sampleMap) const;

    /** Opens the channel files of a sample map. Null when they can't be used, which the user and the log are told. */
    OlacMonolithInfo::Ptr loadMonolith (const juce::ValueTree& sampleMap, const juce::Array<juce::File>& channelFiles);

    void dropUnusedMonoliths();

    //==============================================================================
    void increaseNumOpenFileHandles() override;
    void decreaseNumOpenFileHandles() override;

    int getNumLoadedFiles() const override;
    Reference getReference (int index) const override;
    void clearData() override;
    juce::var getAdditionalData (const Reference&) const override               { return {}; }
    juce::StringArray getTextDataForId (int index) const override;
    void writeItemToOutput (juce::OutputStream&, const Reference&) override     {}
    juce::Identifier getId() const override                                     { return "Samples"; }

private:
    struct Entry
    {
        Reference reference;
        juce::int64 settings = 0;
        StreamingSamplerSound::Ptr sound;
    };

    /** Holding sounds, and dropping those that nobody else holds, makes it safe to share one while its last user leaves. */
    struct AsyncCleaner : public GroupedTimer
    {
        explicit AsyncCleaner (ModulatorSamplerSoundPool& p) : pool (p)     { startTimer (300); }
        void timerCallback() override                                       { pool.dropUnusedSounds(); }

        ModulatorSamplerSoundPool& pool;
    };

    static juce::int64 makeKey (const Reference&, juce::int64 settings) noexcept;
    StreamingSamplerSound::Ptr findSound (const Reference&, const OlacMonolithInfo*, juce::int64 settings) const;
    void dropUnusedSounds();

    mutable juce::CriticalSection listLock;
    std::vector<Entry> entries;
    std::unordered_multimap<juce::int64, size_t> places;        // of the entries, by their keys
    std::vector<OlacMonolithInfo::Ptr> loadedMonoliths;
    std::atomic<bool> allowDuplicateSamples { true };
    AsyncCleaner cleaner { *this };
};

} // namespace orva
