#pragma once

#include "base/threads/LockfreeQueue.h"
#include "core/threads/SampleThreadPool.h"
#include "sampler/streaming/StreamingSamplerSound.h"

namespace orva
{

/** Keeps one voice supplied: the voice reads one buffer while the sample-loading thread fills the next.

    A note starts on the sound's preload buffer; after that, two buffers of the loader take turns. Functions without a
    remark belong to the thread that renders the voice; they take no lock, allocate nothing and free nothing. */
class SampleLoader : private SampleThreadPool::Job
{
public:
    explicit SampleLoader (SampleThreadPool&);
    ~SampleLoader() override;

    /** For a voice that finds so many seconds of the sound in memory. False when the sound can't be streamed now: its storage isn't that of
        the buffers, or the disk hangs. */
    bool beginNote (StreamingSamplerSound&, double secondsInMemory);

    /** Gives the sound back, and forgets what is being loaded for it. */
    void reset();

    StreamingSamplerSound* getSound() const noexcept            { return sound.get(); }
    const olac::SampleBuffer& getReadBuffer() const noexcept    { return *readBuffer; }

    /** The position after the sample's start at which the read buffer begins. */
    juce::int64 getReadBufferPosition() const noexcept          { return readBufferPosition; }

    /** The samples behind the read buffer; null while they are still being loaded, and when the whole sample is in memory. */
    const olac::SampleBuffer* getNextBuffer() const noexcept;

    /** For a voice that needs them now: waits for them, or reads them itself, if the host is so far ahead of the clock that there is time. */
    void awaitNextBuffer();

    /** Goes on to the next buffer, which must be there, and has the one after it loaded: in time for a voice that reads so
        many samples in a second. */
    void swapBuffers (double samplesPerSecond);

    /** The largest share of its time that the disk was busy for this voice since the last call. Any thread. */
    float takeDiskUsage() noexcept                              { return diskUsage.exchange (0.0f); }

    //==============================================================================
    // Called while the voice is silent, never on the audio thread. There are no buffers before the minimum is set, which depends on the
    // host's block. A note begins with short ones, so that a slow disk brings the first samples in time.
    void setBufferSize (int numSamples);
    void setMinimumBufferSize (int numSamples);

    /** Sounds of monoliths need 16-bit buffers, those with a file of their own need floats. */
    void setStreamingBufferDataType (bool isFloat);

    /** Offline rendering loads on the calling thread, and is never late. */
    void setNonRealtime (bool shouldLoadAtOnce) noexcept        { nonRealtime = shouldLoadAtOnce; }

private:
    /** Gives sounds back on the loading thread, so that their files are never closed, or their memory freed, by a voice. */
    class Unmapper : public SampleThreadPool::Job
    {
    public:
        Unmapper() : Job ("Unmapper") {}
        ~Unmapper() override;

        bool isFull() const noexcept                            { return sounds.getNumWaiting() >= sounds.getCapacity() / 2; }
        void add (StreamingSamplerSound::Ptr&&);
        Status runJob() override;

    private:
        LockfreeQueue<StreamingSamplerSound::Ptr> sounds { 64 };
    };

    struct Refill
    {
        StreamingSamplerSound::Ptr sound;
        olac::SampleBuffer* target = nullptr;
        int numSamples = 0;
        juce::int64 position = 0;
        juce::uint32 number = 0;
    };

    void refreshBufferSizes();
    void requestRefill (int numSamples, bool canWait);
    Status runJob() override;
    void fill (const Refill&);
    static bool makeRoom (olac::SampleBuffer&, int numSamples);

    SampleThreadPool& pool;
    Unmapper unmapper;
    bool nonRealtime = false;

    StreamingSamplerSound::Ptr sound;
    const olac::SampleBuffer* readBuffer = &bufferA;
    olac::SampleBuffer* writeBuffer = &bufferB;
    juce::int64 readBufferPosition = 0, writeBufferPosition = 0;

    // Only the newest refill counts: a new number makes those that still wait do nothing.
    LockfreeQueue<Refill> refills { 64 };
    std::atomic<juce::uint32> newestRefill { 0 }, finishedRefill { 0 };

    juce::CriticalSection bufferLock;       // held while buffers are filled or resized, never by a voice in real time
    olac::SampleBuffer bufferA, bufferB;
    int bufferSize = 8192, minimumBufferSize = 0, bufferLength = 0;

    std::atomic<float> diskUsage { 0.0f };
    double lastReadStart = 0.0;
};

} // namespace orva
