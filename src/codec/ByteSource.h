#pragma once

#include <juce_core/juce_core.h>
#include <array>
#include <atomic>
#include <span>
#include <stdexcept>

namespace olac
{

/** Thrown by a source whose disk is away or fails. */
struct ReadError : public std::runtime_error
{
    ReadError() : std::runtime_error ("The file can't be read") {}
};

/** Where a decoder takes the bytes of a file from. */
class ByteSource
{
public:
    virtual ~ByteSource() = default;

    /** Holds more than any block takes up. */
    using Room = std::array<uint8_t, 40976>;

    /** The bytes from a position in the file on; fewer than asked for where the source ends. They stay valid until the next
        call, in the room of the caller when they aren't in memory already. */
    virtual std::span<const uint8_t> getBytes (juce::int64 position, size_t numBytes, Room& room) = 0;
};

/** A part of a file, or all of it, that lies in memory. Any number of threads may read it at once. */
class MemoryByteSource : public ByteSource
{
public:
    MemoryByteSource() = default;
    MemoryByteSource (const void* data, juce::Range<juce::int64> partOfFile) noexcept;

    std::span<const uint8_t> getBytes (juce::int64 position, size_t numBytes, Room&) override;

private:
    std::span<const uint8_t> bytes;
    juce::int64 firstPosition = 0;
};

/** A file that any number of threads may read at once. It may shrink or be replaced meanwhile: then there are fewer bytes,
    where a memory map would end the program. After a failed read it is opened anew: its disk may be back. */
class FileByteSource : public ByteSource
{
public:
    explicit FileByteSource (const juce::File& file);
    ~FileByteSource() override;

    bool isOpen() const noexcept        { return handle >= 0; }

    /** Throws a ReadError. */
    std::span<const uint8_t> getBytes (juce::int64 position, size_t numBytes, Room&) override;

private:
    int open() const noexcept;
    bool openAnew() noexcept;

    const juce::File file;
    const int handle;
    std::atomic<bool> failed { false };

    JUCE_DECLARE_NON_COPYABLE (FileByteSource)
};

/** A file that is read through a stream, which must outlive this object. */
class StreamByteSource : public ByteSource
{
public:
    explicit StreamByteSource (juce::InputStream& stream);

    std::span<const uint8_t> getBytes (juce::int64 position, size_t numBytes, Room&) override;

private:
    juce::InputStream& input;
    std::vector<uint8_t> buffer;
    juce::int64 bufferedPosition = -1;
};

} // namespace olac
