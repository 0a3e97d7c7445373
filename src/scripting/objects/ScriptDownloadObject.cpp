#include "scripting/objects/ScriptDownloadObject.h"
#include <set>
#include "base/variables/SharedProperties.h"
#include "scripting/objects/ScriptFile.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ScriptingObjects
{

namespace DownloadIds
{
    static const juce::Identifier numTotal ("numTotal"), numDownloaded ("numDownloaded"), finished ("finished"), success ("success");
}

ScriptDownloadObject::ScriptDownloadObject (ProcessorWithScriptingContent* p, const juce::URL& u, const juce::File& t, const juce::var& function)
    : ConstScriptingObject (p, p->asProcessor(), 1), url (u), target (t), callback (p, function, 0)
{
    callback.setThisObject (this);

    addConstant ("data", data.get());

    addFunction ("resume", api<&ScriptDownloadObject::resume>);
    addFunction ("stop", api<&ScriptDownloadObject::stop>);
    addFunction ("isRunning", api<&ScriptDownloadObject::isRunning>);
    addFunction ("getProgress", api<&ScriptDownloadObject::getProgress>);
    addFunction ("getFullURL", api<&ScriptDownloadObject::getFullURL>);
    addFunction ("getDownloadedTarget", api<&ScriptDownloadObject::getDownloadedTarget>);
    addFunction ("getDownloadSpeed", api<&ScriptDownloadObject::getDownloadSpeed>);
}

ScriptDownloadObject::~ScriptDownloadObject()
{
    transfer = nullptr;     // its thread uses all the rest
    releaseFile();
}

//==============================================================================
bool ScriptDownloadObject::resume()
{
    if (running || finished)
        return false;

    startRequested = true;
    return true;
}

bool ScriptDownloadObject::stop()
{
    if (! running)
        return false;

    stopRequested = true;
    return true;
}

void ScriptDownloadObject::writeState (juce::int64 numDownloaded, juce::int64 numTotal, bool hasEnded, bool success)
{
    SharedProperties properties (*data);
    properties.write (DownloadIds::numTotal, numTotal);
    properties.write (DownloadIds::numDownloaded, numDownloaded);
    properties.write (DownloadIds::finished, hasEnded);
    properties.write (DownloadIds::success, success);
}

static double readNumber (juce::DynamicObject& data, const juce::Identifier& name)
{
    juce::var value;
    return SharedProperties (data).read (name, value) ? static_cast<double> (value) : 0.0;
}

double ScriptDownloadObject::getProgress() const
{
    const auto total = readNumber (*data, DownloadIds::numTotal);
    return total > 0.0 ? readNumber (*data, DownloadIds::numDownloaded) / total : 0.0;
}

juce::var ScriptDownloadObject::getDownloadedTarget() const
{
    if (! finished || readNumber (*data, DownloadIds::success) == 0.0)
        return {};

    return new ScriptFile (getScriptProcessor(), target);
}

int ScriptDownloadObject::getDownloadSpeed() const
{
    const auto speed = juce::jmax (bytesInSecond.load(), bytesInLastSecond.load());
    return running ? static_cast<int> (juce::jmin (speed, juce::int64 (std::numeric_limits<int>::max()))) : 0;
}

//==============================================================================
/** The files that downloads of this process write. Several instances of an instrument begin with the same one: the first fetches it,
    the others wait and then find that nothing is missing. */
struct FilesInUse
{
    juce::CriticalSection lock;
    std::set<juce::String> paths;
};

static FilesInUse& getFilesInUse()
{
    static FilesInUse files;
    return files;
}

bool ScriptDownloadObject::takeFile()
{
    const juce::ScopedLock l (getFilesInUse().lock);
    return hasFile = hasFile || getFilesInUse().paths.insert (target.getFullPathName()).second;
}

void ScriptDownloadObject::releaseFile()
{
    const juce::ScopedLock l (getFilesInUse().lock);

    if (std::exchange (hasFile, false))
        getFilesInUse().paths.erase (target.getFullPathName());
}

void ScriptDownloadObject::update (bool mayRun)
{
    if (! isConnected())
    {
        releaseFile();

        if (mayRun && startRequested && takeFile())
            start();
    }

    if (stopRequested.exchange (false))
        stopTransfer();
}

void ScriptDownloadObject::start()
{
    startRequested = false;
    transfer = nullptr;
    existingBytes = target.existsAsFile() ? target.getSize() : 0;
    secondStart = juce::Time::getMillisecondCounter();
    bytesAtSecondStart = 0;
    bytesInSecond = bytesInLastSecond = 0;

    auto request = HttpRequest::get (url);
    request.firstByte = existingBytes;

    transfer.reset (new FileDownload (std::move (request), target, existingBytes, this));
}

void ScriptDownloadObject::stopTransfer()
{
    transfer = nullptr;

    // It may have ended by itself meanwhile.
    if (running.exchange (false))
    {
        startRequested = false;
        SharedProperties (*data).write (DownloadIds::success, false);
        SharedProperties (*data).write (DownloadIds::finished, true);
        callback.call();
    }
}

//==============================================================================
bool ScriptDownloadObject::shouldAcceptDownload (const HttpAnswer& answer)
{
    if (existingBytes == 0)
    {
        if (answer.status != 200)
            return false;

        running = true;
        totalBytes = juce::jmax (juce::int64 (0), answer.length);
        writeState (0, 0, false, false);
        callback.call();
        return true;
    }

    // Anything but the missing part would spoil the file.
    if (answer.status != 206 || answer.length <= 0 || answer.rangeStart != existingBytes)
        return false;

    running = true;
    totalBytes = juce::jmax (answer.rangeTotal, existingBytes + answer.length);
    writeState (existingBytes, totalBytes, false, false);
    return true;
}

void ScriptDownloadObject::downloadProgressed (juce::int64 numBytes)
{
    const auto now = juce::Time::getMillisecondCounter();
    bytesInSecond = numBytes - bytesAtSecondStart;

    if (now - secondStart > 1000)
    {
        bytesInLastSecond = bytesInSecond.exchange (0);
        bytesAtSecondStart = numBytes;
        secondStart = now;
    }

    SharedProperties (*data).write (DownloadIds::numTotal, totalBytes);
    SharedProperties (*data).write (DownloadIds::numDownloaded, existingBytes + numBytes);

    if (! std::exchange (hasTold, true))
        callback.call();
}

void ScriptDownloadObject::downloadFinished (const HttpAnswer& answer, bool success)
{
    if (success && answer.status == 206 && existingBytes + answer.length < totalBytes)
    {
        startRequested = true;      // some servers send a long rest in pieces
        return;
    }

    if (! running)
    {
        // The second is what servers say that know no ranges.
        const auto isComplete = (answer.status == 416 && answer.rangeTotal == existingBytes)
                             || (answer.status == 200 && answer.length == existingBytes);

        if (existingBytes > 0 && ! isComplete)
            return;     // idle, until the script asks again

        writeState (existingBytes, existingBytes, true, isComplete);
    }
    else
    {
        SharedProperties (*data).write (DownloadIds::success, success);
        SharedProperties (*data).write (DownloadIds::finished, true);
    }

    finished = true;
    running = false;
    callback.call();
}

} // namespace orva::ScriptingObjects
