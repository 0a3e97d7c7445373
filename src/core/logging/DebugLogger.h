#pragma once

#include "base/events/OrvaEventBuffer.h"
#include "base/threads/LockfreeQueue.h"
#include "base/threads/WeakReference.h"
#include "core/logging/DebugLogRecords.h"

#include <deque>

namespace orva
{

class MainController;

/** Writes what goes wrong in an instance to a file, once the user has switched it on to report a problem.

    Every thread may hand in records, the audio thread included: none of it locks or allocates. While logging is off,
    each of these calls is one test of a flag. The message thread writes the records five times a second, and after 200
    errors the log takes no more.
*/
class DebugLogger : private juce::Timer
{
public:
    using Location = debuglog::Location;
    using FailureKind = debuglog::FailureKind;

    explicit DebugLogger (MainController&);
    ~DebugLogger() override;

    //==============================================================================
    /** Starts a new file. Both on the message thread. */
    void enableLogging();
    void disableLogging();

    bool isLogging() const noexcept             { return logging; }

    /** Logging, and there is room for more errors. */
    bool isRecording() const noexcept           { return recording; }

    /** The folder "Logs" of the application-data folder; created when missing. */
    static juce::File getLogFolder();

    /** The file that was started last. */
    juce::File getLogFile() const               { return logFile; }

    /** Failures and performance warnings in this file. */
    int getNumErrors() const noexcept           { return numErrors; }

    /** The kind of the last error; empty before the first one. Message thread. */
    const juce::String& getLastErrorType() const noexcept   { return lastErrorType; }

    /** From 0, which warns of what takes three times its share of a block, to 2, which warns at once. */
    void setWarningLevel (int newLevel);
    int getWarningLevel() const noexcept        { return warningLevel; }

    //==============================================================================
    /** Called on the message thread. */
    class Listener
    {
    public:
        virtual ~Listener() = default;

        virtual void logStarted() {}
        virtual void logStopped() {}
        virtual void errorsWritten() {}
        virtual void dumpStateChanged (bool /*isDumping*/) {}

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    void addListener (Listener* l)              { listeners.add (l); }
    void removeListener (Listener* l)           { listeners.remove (l); }

    //==============================================================================
    /** Not for the audio thread. Is kept while logging is off, and then written to the next file. */
    void logMessage (const juce::String& message);

    /** A control of the front interface has changed. Only its last value is written. */
    void logParameterChange (const juce::Identifier& control, const juce::var& value);

    /** At the start of every audio block: counts it, and records a change of either value. */
    void startBlock (double sampleRate, int blockSize)          { if (recording) recordBlock (sampleRate, blockSize); }

    /** The events of an audio block, without aftertouch. */
    void logEvents (const OrvaEventBuffer& events)              { if (recording) recordEvents (events); }

    /** Records an assertion if the condition is false. */
    void addFailure (Processor* p, Location l, bool condition, double value)
    {
        if (recording && ! condition)
            recordFailure (p, l, FailureKind::Assertion, value, {});
    }

    /** Records a priority inversion: the audio thread found a lock taken. */
    void addLockFailure (Processor* p, Location l)              { if (recording) recordFailure (p, l, FailureKind::PriorityInversion, 0.0, {}); }

    /** The same if the flag is 1, as other code sets it while it holds something. */
    void checkLockHeld (const std::atomic<int>& flag, Location l, Processor* p, const juce::String& text)
    {
        if (recording && flag != 0)
            recordFailure (p, l, FailureKind::PriorityInversion, 0.0, text);
    }

    /** Records samples beyond 30 dB. Returns false if there were any. */
    bool checkSampleData (Processor* p, Location l, bool isLeftChannel, const float* data, int numSamples, const juce::String& text = {})
    {
        return ! recording || findRunawaySamples (p, l, isLeftChannel, data, numSamples, text);
    }

    /** Remembers the calls that led here, to be written after the next priority inversion. For whoever takes the audio lock
        on the message thread. */
    void traceLockHolder()                                      { if (recording) storeStackTrace(); }

    //==============================================================================
    /** Warns when its scope takes more than its share of a block's duration.

        @code DebugLogger::ScopedPerformanceWarning measure (DebugLogger::Location::SynthRendering, this); @endcode
    */
    class ScopedPerformanceWarning
    {
    public:
        /** The module tells the length of a block. */
        ScopedPerformanceWarning (Location, Processor*) noexcept;

        ~ScopedPerformanceWarning()
        {
            if (logger != nullptr)
                logger->endMeasure (location, *processor, start);
        }

    private:
        DebugLogger* logger = nullptr;
        Processor* processor = nullptr;
        Location location;
        double start = 0.0;

        JUCE_DECLARE_NON_COPYABLE (ScopedPerformanceWarning)
    };

    //==============================================================================
    /** Writes the audio as "ORVA_One_Second_Dump.wav" to the desktop and shows the file, later on the message thread. */
    void dumpAudio (juce::AudioBuffer<float>);

private:
    struct RecordDumper;

    void timerCallback() override;
    void writeRecords (juce::OutputStream&, std::vector<debuglog::Record>&);
    std::vector<debuglog::Record> takeRecords();

    void recordBlock (double sampleRate, int blockSize);
    void recordEvents (const OrvaEventBuffer&);
    void recordFailure (Processor*, Location, FailureKind, double value, const juce::String& text);
    bool findRunawaySamples (Processor*, Location, bool isLeftChannel, const float*, int numSamples, const juce::String& text);
    void endMeasure (Location, Processor&, double start);
    void storeStackTrace();

    template <typename Record>
    Record makeRecord (Processor*, Location, const juce::String& text) const;
    double getSecondsSinceStart() const;

    static constexpr int maxErrors = 200;
    static constexpr int maxWaitingRecords = 4096, maxWaitingMessages = 2000;

    MainController& controller;
    WeakListenerList<Listener> listeners;

    std::atomic<bool> logging { false };
    std::atomic<bool> recording { false }; // logging, and not yet too many errors
    std::atomic<int> numErrors { 0 }, warningLevel { 2 }, callbackIndex { 0 }, lastBlockSize { -1 };
    std::atomic<double> startTime { 0.0 }, lastSampleRate { -1.0 };
    juce::File logFile;
    juce::String lastErrorType;

    std::unique_ptr<LockfreeQueue<debuglog::Record>> records; // made when logging is first enabled

    juce::CriticalSection messageLock;
    std::deque<debuglog::StringMessage> messages;
    juce::String stackTrace;

    std::unique_ptr<RecordDumper> dumper;

    JUCE_DECLARE_NON_COPYABLE (DebugLogger)
};

template <typename Record>
Record DebugLogger::makeRecord (Processor* processor, Location location, const juce::String& text) const
{
    Record record;
    record.callbackIndex = callbackIndex;
    record.time = getSecondsSinceStart();
    record.location = location;
    record.processor = processor;
    record.text = text;
    return record;
}

} // namespace orva
