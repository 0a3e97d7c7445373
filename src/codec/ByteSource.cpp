/*
 * Hands a decoder spans of a file's bytes from memory, from a file descriptor or from a
 * juce::InputStream. The memory source points into the caller's memory and the stream source into
 * its own buffer, so both leave the room unused. The file source fills the caller's room, so that
 * threads share only the descriptor and the failed flag.
 */
#include "codec/ByteSource.h"

#include <fcntl.h>
#include <unistd.h>

namespace olac
{

MemoryByteSource::MemoryByteSource (const void* data, juce::Range<juce::int64> partOfFile) noexcept
    : bytes (static_cast<const uint8_t*> (data), (size_t) partOfFile.getLength()),
      firstPosition (partOfFile.getStart())
{
}

std::span<const uint8_t> MemoryByteSource::getBytes (juce::int64 position, size_t numBytes, Room&)
{
    const auto offset = position - firstPosition;

    // Memory that holds positions 100 to 300, asked for 100 bytes from 250 on, gives the 50 that
    // are left.
    if (offset < 0 || offset >= (juce::int64) bytes.size())
        return {};

    return bytes.subspan ((size_t) offset, juce::jmin (numBytes, bytes.size() - (size_t) offset));
}

//==============================================================================
FileByteSource::FileByteSource (const juce::File& f) : file (f), handle (open()) {}

FileByteSource::~FileByteSource()
{
    if (isOpen())
        ::close (handle);
}

int FileByteSource::open() const noexcept
{
    return ::open (file.getFullPathName().toRawUTF8(), O_RDONLY | O_CLOEXEC);
}

/** The number stays the same, since other threads may be reading. */
bool FileByteSource::openAnew() noexcept
{
    const auto opened = open();

    if (opened < 0)
        return false;

    // dup3 lets the existing number refer to the newly opened file in one step, so handle can stay
    // const. The extra descriptor is closed whether that worked or not.
    const auto isReplaced = ::dup3 (opened, handle, O_CLOEXEC) >= 0;
    ::close (opened);
    return isReplaced;
}

std::span<const uint8_t> FileByteSource::getBytes (juce::int64 position, size_t numBytes, Room& room)
{
    // A thread that has to end begins no further read.
    if (! isOpen() || juce::Thread::currentThreadShouldExit())
        throw ReadError();

    // The exchange leaves the reopening to one thread. When it fails, the flag is set again and
    // the next call tries once more.
    if (failed.exchange (false) && ! openAnew())
    {
        failed = true;
        throw ReadError();
    }

    const auto numWanted = juce::jmin (numBytes, room.size());
    size_t numRead = 0;

    while (numRead < numWanted)
    {
        // pread takes its position as an argument and leaves the shared file offset alone, so
        // readers don't disturb each other. It may give fewer bytes than asked for, hence the
        // loop.
        const auto result = ::pread (handle, room.data() + numRead, numWanted - numRead, position + (juce::int64) numRead);

        if (result == 0)
            break;

        if (result > 0)
        {
            numRead += (size_t) result;
        }
        else if (errno != EINTR)
        {
            failed = true;
            throw ReadError();
        }
    }

    return { room.data(), numRead };
}

//==============================================================================
StreamByteSource::StreamByteSource (juce::InputStream& stream)
    : input (stream)
{
}

std::span<const uint8_t> StreamByteSource::getBytes (juce::int64 position, size_t numBytes, Room&)
{
    // Short reads of one block after another ask for the same bytes again.
    if (position == bufferedPosition && numBytes == buffer.size())
        return buffer;

    buffer.resize (numBytes);
    bufferedPosition = position;

    if (! input.setPosition (position))
        buffer.clear();
    else
        buffer.resize ((size_t) juce::jmax (0, input.read (buffer.data(), (int) numBytes)));

    return buffer;
}

} // namespace olac
