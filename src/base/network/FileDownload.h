#pragma once

#include "base/network/HttpClient.h"

namespace orva
{

/** Fetches a file on a thread of its own. Deleting it stops the transfer at once; what has come stays in the file. */
class FileDownload : private juce::Thread
{
public:
    /** Called on the download's thread. */
    class Listener
    {
    public:
        virtual ~Listener() = default;

        /** The file is only touched when this answers true. */
        virtual bool shouldAcceptDownload (const HttpAnswer& answer)       { return answer.status == 200; }
        virtual void downloadProgressed (juce::int64 /*numBytes*/) {}

        /** Not called for a download that is deleted. */
        virtual void downloadFinished (const HttpAnswer&, bool /*success*/) {}
    };

    /** It begins at once. What comes takes the place of all that the file has from the position on, which is 0 unless a range is
        requested. */
    FileDownload (HttpRequest, const juce::File& target, juce::int64 position, Listener* = nullptr);
    ~FileDownload() override;

    bool isFinished() const noexcept                { return finished; }

    /** The whole answer is in the file. */
    bool wasSuccessful() const noexcept             { return successful; }

    /** Up to 1. 0 as long as the length isn't known. */
    double getProgress() const noexcept;

private:
    void run() override;
    bool begin (const HttpAnswer&);
    bool write (const void*, size_t);

    HttpClient client;
    const HttpRequest request;
    const juce::File target;
    const juce::int64 position;
    Listener* const listener;
    Listener noListener;

    std::unique_ptr<juce::FileOutputStream> output;     // the download's thread only
    std::atomic<juce::int64> numBytes { 0 }, length { -1 };
    std::atomic<bool> finished { false }, successful { false };
};

} // namespace orva
