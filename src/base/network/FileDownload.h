#pragma once

#include "base/network/HttpClient.h"

namespace orva
{

/** Fetches a file, and puts it into its place when all of it has come: whoever finds it has the whole file, in one of the server's
    versions. A download that ends early leaves a part, from which the next one goes on while the server has the same version. */
class FileDownload
{
public:
    enum class Result
    {
        complete,
        failed,
        inUse           ///< another download, maybe of another process, is fetching that file
    };

    FileDownload (HttpRequest, const juce::File& target);

    /** On the thread that fetches. The second number is the size of the whole file, or 0 when the server doesn't say it. */
    std::function<void (juce::int64 numExisting, juce::int64 size)> begins;
    std::function<void (juce::int64 numBytes, juce::int64 size)> progresses;

    /** Asked every 50 ms; optional. */
    std::function<bool()> shouldContinue;

    /** Waits for the end. */
    Result fetch();

private:
    class Transfer;

    const HttpRequest request;
    const juce::File target;
    HttpClient client;
};

} // namespace orva
