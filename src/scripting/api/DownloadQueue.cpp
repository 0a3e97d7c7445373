#include "scripting/api/DownloadQueue.h"
#include "base/threads/RunGuarded.h"

namespace orva::ScriptingApi
{

DownloadQueue::~DownloadQueue()
{
    stopThread (-1);
}

DownloadQueue::Download::Ptr DownloadQueue::add (ProcessorWithScriptingContent* owner, const juce::URL& address, const juce::File& target, const juce::var& callback)
{
    Download::Ptr download;

    {
        const juce::ScopedLock l (lock);
        const auto existing = std::find_if (downloads.begin(), downloads.end(), [&] (auto& d) { return d->isFor (address, target); });

        if (existing == downloads.end())
            downloads.push_back (download = new Download (owner, address, target, callback));
        else
            (download = *existing)->repeat();
    }

    notify();
    return download;
}

std::vector<DownloadQueue::Download::Ptr> DownloadQueue::getDownloads() const
{
    const juce::ScopedLock l (lock);
    return downloads;
}

void DownloadQueue::run()
{
    while (! threadShouldExit())
    {
        finishStops();

        for (auto& download : getDownloads())
            runGuarded ([&] { download->fetch ([this] { return finishStops(); }); });

        wait (getDownloads().empty() ? -1 : 500);       // what scripts ask of a download doesn't wake it
    }
}

/** Called between and during downloads: each may be stopped at any time. False when the thread has to end. */
bool DownloadQueue::finishStops()
{
    runGuarded ([this]
    {
        for (auto& download : getDownloads())
            download->finishStop();
    });

    return ! threadShouldExit();
}

} // namespace orva::ScriptingApi
