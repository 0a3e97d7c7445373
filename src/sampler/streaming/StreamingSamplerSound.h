#pragma once

#include <map>
#include <set>
#include "base/threads/WeakReference.h"
#include "codec/SampleBuffer.h"
#include "sampler/streaming/SampleFileAccess.h"
#include "sampler/streaming/SharedPreloads.h"

namespace orva
{

/** A sample that is streamed: its start is held in memory, and the rest is read while voices play it.

    Positions are samples of the source file. Everything that changes the sound (ranges, loop, preload) is called while no
    voice plays it, from any thread but the audio thread; `fillBuffer` runs on the sample-loading thread at any time. */
class StreamingSamplerSound : public juce::SynthesiserSound
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<StreamingSamplerSound>;
    using LoadingError = SampleLoadingError;
    using FileAccess = SampleFileAccess;

    StreamingSamplerSound (const juce::String& path, StreamingSamplerSoundPool&);
    StreamingSamplerSound (OlacMonolithInfo::Ptr, int channelIndex, int sampleIndex);

    //==============================================================================
    /** Loads the start of the sample; -1 loads all of it, 0 frees the memory. Unless forced, nothing happens when that
        much is loaded already. Throws a LoadingError when memory runs out. When the disk fails, nothing is loaded, and the next call
        tries again. */
    void applyPreloadSize (int samples, bool forceReload);

    /** The same where several samplers share the sound: it holds as much as the one needs that wants most. */
    void setPreloadSize (const void* user, int samples, bool forceReload);
    void removeUser (const void* user);

    /** A purged sound holds no preload until it is loaded again. */
    void setPurged (bool shouldBePurged);

    /** The part that is played, and the largest offset that a voice may add to its start. */
    void setSampleRange (int start, int end, int startModulation);

    /** The samples from start up to, not including, end repeat, also when the sample starts within them. The crossfade replaces the end of
        the loop, so that it leads into its start; it is no longer than what the file has before the loop. */
    void setLoop (bool enabled, int start, int end, int crossfadeLength);

    /** Plays the part backwards, without its loop. All of it is then held in memory. */
    void setReversed (bool shouldBeReversed);

    //==============================================================================
    /** Writes the samples that a voice plays from a position after the sample's start on, loops and all. False when the disk fails. */
    bool fillBuffer (olac::SampleBuffer& target, int numSamples, juce::int64 position);

    /** Counts the voices that stream from the sound. Both are free of locks. */
    void addVoiceUse() noexcept                                 { ++voiceUses; }
    void removeVoiceUse() noexcept;

    /** Closes the file of a sound that has its own, unless a voice streams from it. */
    void closeUnusedFile();

    const olac::SampleBuffer& getPreloadBuffer() const noexcept { return preloadBuffer; }
    bool isWholeSampleLoaded() const noexcept                   { return wholeSampleLoaded; }
    bool isLooping() const noexcept                             { return loopEnabled && ! reversed && loopEnd > juce::jmax (loopStart, sampleStart); }
    bool isLoopEnabled() const noexcept                         { return loopEnabled; }
    bool isStereo() const noexcept                              { return file.isStereo(); }
    bool isMonolithic() const noexcept                          { return file.isMonolithic(); }
    OlacMonolithInfo* getMonolith() const                       { return file.getMonolith(); }
    bool isPurged() const noexcept                              { return purged; }
    bool hasFailedToLoad() const noexcept                       { return failedToLoad; }
    juce::String getFileName() const                            { return file.getFileName(); }
    juce::String getPathOrName() const                          { return file.getPathOrName(); }

    /** -1 until the source was read. */
    double getSampleRate() const noexcept                       { return sampleRate; }
    int getSampleStart() const noexcept                         { return sampleStart; }
    int getSampleEnd() const noexcept                           { return sampleEnd; }
    int getSampleLength() const noexcept                        { return sampleEnd - sampleStart; }
    int getStartModulation() const noexcept                     { return startModulation; }
    int getLoopStart() const noexcept                           { return loopStart; }
    int getLoopEnd() const noexcept                             { return loopEnd; }
    int getLoopCrossfade() const noexcept                       { return crossfadeLength; }

    /** The length of the source, whatever part of it is played; 0 until it was read. */
    int getFileLength() const noexcept                          { return file.getLength(); }

    /** For displays: reads the whole source, on any thread but the audio thread. Null when it can't be read. */
    std::unique_ptr<juce::AudioFormatReader> createReader() const   { return file.createReader(); }

    /** The largest magnitude in the part that is played; nothing when the source can't be read. */
    std::optional<float> measurePeak();

    /** The bytes that the sound holds in memory. Waits for nobody: displays ask while the disk hangs. */
    juce::int64 getMemoryUsage() const noexcept                 { return memoryUsage; }

    //==============================================================================
    void setNotes (const juce::BigInteger& notes)               { noteBits = notes; }
    bool appliesToNote (int note) override                      { return note >= 0 && noteBits[note]; }
    bool appliesToChannel (int) override                        { return true; }

private:
    static constexpr auto unknown = std::numeric_limits<int>::max();

    bool readFileProperties();
    void limitRanges();
    void rebuildLoopData();
    void buildCrossfade();
    olac::SampleBuffer readFaded (int filePosition, int length, float startGain, float endGain);

    int findLargestPreload() const noexcept;
    void forgetPreloadSize (const void* user);
    void loadPreload();
    void freePreload();
    void updateMemoryUsage() noexcept;
    void choosePreloadLength();
    juce::String getPreloadKey() const;
    void fillPreload();
    void readPreload();
    void sharePreload (SharedPreloads::Ptr);
    void repeatLoopInPreload();
    void keepShortLoop();
    void reversePreload();

    olac::SampleBuffer makeBuffer (int numSamples) const;

    // False when the disk fails, or the thread is to end
    bool read (olac::SampleBuffer& target, int targetStart, int numSamples, int filePosition);
    bool copyRange (olac::SampleBuffer& target, int targetStart, int numSamples, int filePosition);
    bool readWithCrossfade (olac::SampleBuffer& target, int targetStart, int numSamples, int filePosition);

    mutable juce::CriticalSection lock;
    SampleFileAccess file;
    std::atomic<int> voiceUses { 0 };
    juce::BigInteger noteBits;
    bool purged = false, reversed = false;

    olac::SampleBuffer preloadBuffer;
    SharedPreloads::Ptr sharedPreload;          // whose samples these are; null where the sound has its own
    int preloadSize = 0, loadedLength = 0;
    bool wholeSampleLoaded = false;
    std::multiset<int> wantedPreloadSizes;      // a map may use one file thousands of times
    std::map<const void*, std::multiset<int>::iterator> users;      // and what each of them wants
    std::atomic<juce::int64> memoryUsage { 0 };
    std::atomic<bool> failedToLoad { false };

    double sampleRate = -1.0;
    int sampleStart = 0, sampleEnd = unknown, startModulation = 0;

    bool loopEnabled = false;
    int loopStart = 0, loopEnd = unknown, crossfadeLength = 0;
    juce::Range<int> crossfadeArea;         // the end of the loop, empty without a crossfade
    olac::SampleBuffer crossfadeBuffer;     // what is played there
    bool crossfadeFailed = false;
    olac::SampleBuffer loopCopy;            // a short loop that the preload doesn't reach

    ORVA_WEAK_REFERENCEABLE
};

} // namespace orva
