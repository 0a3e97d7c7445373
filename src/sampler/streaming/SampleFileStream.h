#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** The file of one sample, for one thread at a time. JUCE's readers ask for small pieces, and take a disk that fails for the end of the file:
    this one asks the disk once for each stretch, and tells the difference. */
class SampleFileStream : public juce::InputStream
{
public:
    /** The flag is set when the disk fails, and outlives the stream. */
    SampleFileStream (std::unique_ptr<juce::FileInputStream> file, bool& failureFlag)
        : input (std::move (file)), length (input->getTotalLength()), failed (failureFlag)
    {
    }

    /** The next read begins a stretch of so many bytes. */
    void beginStretch (juce::int64 numBytes) noexcept   { bytesInStretch = (size_t) numBytes; }
    void endStretch()                                   { beginStretch (0); stretch = {}; }

    int read (void* target, int numBytes) override
    {
        if (const auto numWanted = std::exchange (bytesInStretch, 0); numWanted > 0)
        {
            stretch.resize (numWanted);
            startOfStretch = position;
            stretch.resize (readFromDisk (stretch.data(), numWanted));
        }

        if (const auto offset = position - startOfStretch; offset >= 0 && offset + numBytes <= (juce::int64) stretch.size())
        {
            std::copy_n (stretch.data() + offset, numBytes, static_cast<char*> (target));
            position += numBytes;
            return numBytes;
        }

        const auto numRead = readFromDisk (static_cast<char*> (target), (size_t) numBytes);
        position += (juce::int64) numRead;
        return (int) numRead;
    }

    juce::int64 getTotalLength() override               { return length; }
    juce::int64 getPosition() override                  { return position; }

    /** JUCE's readers go on looking for the next chunk until this is true. */
    bool isExhausted() override                         { return position >= length || mustStop(); }

    bool setPosition (juce::int64 newPosition) override
    {
        position = juce::jlimit<juce::int64> (0, length, newPosition);
        return true;
    }

private:
    /** A disk that has failed once would keep others waiting again, and who waits for this thread to end waits for no further read. */
    bool mustStop() const                               { return failed || juce::Thread::currentThreadShouldExit(); }

    /** Fewer bytes only at the end of the file, or when the disk fails. */
    size_t readFromDisk (char* target, size_t numBytes)
    {
        size_t numRead = 0;

        if (! mustStop() && input->setPosition (position))
            while (numRead < numBytes && ! mustStop())
            {
                const auto result = input->read (target + numRead, (int) (numBytes - numRead));

                if (result <= 0)
                {
                    failed = input->getStatus().failed();
                    break;
                }

                numRead += (size_t) result;
            }

        return numRead;
    }

    const std::unique_ptr<juce::FileInputStream> input;
    const juce::int64 length;
    bool& failed;
    juce::int64 position = 0, startOfStretch = 0;
    size_t bytesInStretch = 0;
    std::vector<char> stretch;

    JUCE_DECLARE_NON_COPYABLE (SampleFileStream)
};

} // namespace orva
