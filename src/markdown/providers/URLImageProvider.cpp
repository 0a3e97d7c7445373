#include "markdown/providers/URLImageProvider.h"
#include "base/network/HttpClient.h"
#include "base/system/FileReplacement.h"
#include "markdown/links/MarkdownFiles.h"
#include "markdown/providers/FileBasedImageProvider.h"

namespace orva
{

static constexpr juce::uint32 longestDownload = 5000;
static constexpr size_t maxDownloadBytes = 64 * 1024 * 1024;

bool MarkdownParser::URLImageProvider::download (const juce::String& address, const juce::File& file)
{
    const auto endTime = juce::Time::getMillisecondCounter() + longestDownload;
    juce::MemoryBlock bytes;

    HttpRequest request;
    request.address = address;
    request.connectMilliseconds = (int) longestDownload;

    HttpClient::Receiver receiver;
    receiver.answerBegins = [] (const HttpAnswer& answer) { return answer.status == 200; };
    receiver.shouldContinue = [endTime] { return juce::Time::getMillisecondCounter() < endTime; };
    receiver.receive = [&bytes] (const void* data, size_t size)
    {
        bytes.append (data, size);
        return bytes.getSize() <= maxDownloadBytes;
    };

    const auto answer = HttpClient().send (request, receiver);
    return answer.isComplete && answer.status == 200 && file.getParentDirectory().createDirectory().wasOk()
        && replaceFileWithData (file, bytes.getData(), bytes.getSize());
}

juce::File MarkdownParser::URLImageProvider::getFile (const MarkdownLink& link)
{
    if (link.getType() != MarkdownLink::Type::WebLink)
        return {};

    const auto address = link.toString (MarkdownLink::Format::UrlAndAnchor), path = link.toString (MarkdownLink::Format::WebSubPath);
    const auto file = markdownFiles::getBelow (imageDirectory, juce::URL (address).getDomain() + "/" + path);     // other sites may have the same path

    if (file == juce::File() || path.isEmpty())
        return {};

    if (! file.existsAsFile() && (missing.contains (address) || ! download (address, file)))
    {
        missing.insert (address);
        return {};
    }

    return file;
}

PagePicture MarkdownParser::URLImageProvider::getPicture (const MarkdownLink& link)
{
    const auto file = getFile (link);
    return file != juce::File() ? FileBasedImageProvider::readFile (link, file) : PagePicture();
}

} // namespace orva
