#include "base/network/FileDownload.h"
#include "base/network/PartialFile.h"

namespace orva
{

/** A request for the file or the rest of it. */
class FileDownload::Transfer
{
public:
    enum class End
    {
        wholeFile,
        piece,              // some servers send a long rest in several ones
        otherVersion,       // than that of the part
        failure
    };

    Transfer (FileDownload& d, PartialFile& p) : download (d), part (p) {}

    End run()
    {
        auto request = download.request;

        // Two files of a server may have the same date. Its address may hold a secret, so it isn't written down.
        const auto source = juce::String::toHexString (request.address.hashCode64()) + " ";

        if (part.getVersion().startsWith (source))
        {
            request.firstByte = part.getSize();
            request.version = part.getVersion().substring (source.length());
        }

        HttpClient::Receiver receiver;
        receiver.shouldContinue = download.shouldContinue;
        receiver.receive = [this] (const void* data, size_t size) { return receive (data, size); };
        receiver.answerBegins = [&] (const HttpAnswer& answer)
        {
            return request.firstByte > 0 && answer.status == 206 ? beginRest (request, answer) : begin (source, answer);
        };

        const auto answer = download.client.send (request, receiver);

        if (isUpToDate)
            return End::wholeFile;

        if (! isAccepted)
            return isOtherRest || (request.firstByte > 0 && answer.status == 416) ? End::otherVersion : End::failure;

        if (answer.isComplete && numBytes >= size)
            return part.finish() ? End::wholeFile : End::failure;

        return answer.isComplete && numBytes > request.firstByte ? End::piece : End::failure;
    }

private:
    bool begin (const juce::String& source, const HttpAnswer& answer)
    {
        const auto version = answer.getVersion().isNotEmpty() ? source + answer.getVersion() : juce::String();

        if (answer.status != 200)
            return false;

        if (part.isTarget (version))
        {
            isUpToDate = true;
            return false;
        }

        return accept (part.begin (version) && hasRoom (answer.length), 0, answer.length);
    }

    bool beginRest (const HttpRequest& request, const HttpAnswer& answer)
    {
        isOtherRest = answer.rangeStart != request.firstByte || ! answer.mayBelongTo (request.version);
        return ! isOtherRest && accept (hasRoom (answer.length), request.firstByte, juce::jmax (answer.rangeTotal, request.firstByte + answer.length));
    }

    bool accept (bool isPossible, juce::int64 numExisting, juce::int64 wholeSize)
    {
        isAccepted = true;
        numBytes = numExisting;
        size = juce::jmax (juce::int64 (0), wholeSize);

        if (isPossible && download.begins != nullptr)
            download.begins (numBytes, size);

        return isPossible;
    }

    /** A disk that is full harms other programs, too. */
    bool hasRoom (juce::int64 length) const
    {
        return length <= download.target.getParentDirectory().getBytesFreeOnVolume();
    }

    bool receive (const void* data, size_t numNew)
    {
        if (! part.append (data, numNew))
            return false;

        numBytes += static_cast<juce::int64> (numNew);

        if (download.progresses != nullptr)
            download.progresses (numBytes, size);

        return true;
    }

    FileDownload& download;
    PartialFile& part;
    juce::int64 numBytes = 0, size = 0;
    bool isAccepted = false, isUpToDate = false, isOtherRest = false;
};

//==============================================================================
FileDownload::FileDownload (HttpRequest r, const juce::File& t) : request (std::move (r)), target (t) {}

FileDownload::Result FileDownload::fetch()
{
    if (target.isDirectory() || (target.exists() && ! target.hasWriteAccess()))
        return Result::failed;

    PartialFile part (target);

    if (! part.isOpen())
        return part.isInUse() ? Result::inUse : Result::failed;

    for (;;)
    {
        switch (Transfer (*this, part).run())
        {
            case Transfer::End::wholeFile:      return Result::complete;
            case Transfer::End::failure:        return Result::failed;
            case Transfer::End::piece:          break;
            case Transfer::End::otherVersion:   part.begin ({}); break;
        }
    }
}

} // namespace orva
