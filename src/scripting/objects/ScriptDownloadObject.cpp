#include "scripting/objects/ScriptDownloadObject.h"
#include "base/network/FileDownload.h"
#include "base/threads/RunGuarded.h"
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

//==============================================================================
bool ScriptDownloadObject::resume()
{
    auto present = state.load();

    while (present == State::stopping || present == State::stopped || present == State::failed)
        if (state.compare_exchange_weak (present, State::waiting))
            return true;

    return present == State::waiting || present == State::connecting;
}

bool ScriptDownloadObject::stop()
{
    auto present = state.load();

    while (present == State::waiting || present == State::connecting || present == State::running)
        if (state.compare_exchange_weak (present, State::stopping))
            return true;

    return false;
}

void ScriptDownloadObject::repeat()
{
    if (! resume() && ! target.existsAsFile())
        change (State::complete, State::waiting);
}

static double readNumber (juce::DynamicObject& data, const juce::Identifier& name)
{
    juce::var value;
    return SharedProperties (data).read (name, value) ? static_cast<double> (value) : 0.0;
}

double ScriptDownloadObject::getProgress() const
{
    if (state == State::complete)
        return 1.0;

    const auto total = readNumber (*data, DownloadIds::numTotal);
    return total > 0.0 ? juce::jmin (1.0, readNumber (*data, DownloadIds::numDownloaded) / total) : 0.0;
}

juce::var ScriptDownloadObject::getDownloadedTarget() const
{
    return state == State::complete ? new ScriptFile (getScriptProcessor(), target) : juce::var();
}

int ScriptDownloadObject::getDownloadSpeed() const
{
    const auto speed = juce::jmax (bytesInSecond.load(), bytesInLastSecond.load());
    return isRunning() ? static_cast<int> (juce::jmin (speed, juce::int64 (std::numeric_limits<int>::max()))) : 0;
}

static void writeEnd (juce::DynamicObject& data, bool hasEnded, bool success)
{
    SharedProperties (data).write (DownloadIds::finished, hasEnded);
    SharedProperties (data).write (DownloadIds::success, success);
}

//==============================================================================
void ScriptDownloadObject::fetch (const std::function<bool()>& shouldContinue)
{
    if (! change (State::waiting, State::connecting))
        return;

    using Result = FileDownload::Result;
    auto result = Result::failed;

    runGuarded ([&]
    {
        auto request = HttpRequest::get (url);
        request.stallSeconds = 10;
        request.connectMilliseconds = request.stallSeconds * 1000;

        FileDownload download (request, target);
        download.begins = [this] (auto numExisting, auto size) { begin (numExisting, size); };
        download.progresses = [this] (auto numBytes, auto size) { progress (numBytes, size); };
        download.shouldContinue = [&] { return shouldContinue() && (state == State::connecting || state == State::running); };
        result = download.fetch();
    });

    const auto hasBegun = state == State::running;

    if (result == Result::inUse || ! shouldContinue())
        change (hasBegun ? State::running : State::connecting, State::waiting);
    else if (change (hasBegun ? State::running : State::connecting, result == Result::complete ? State::complete : State::failed))
        finish (result == Result::complete, hasBegun);
}

void ScriptDownloadObject::begin (juce::int64 numExisting, juce::int64 size)
{
    change (State::connecting, State::running);
    secondStart = juce::Time::getMillisecondCounter();
    bytesAtSecondStart = numExisting;
    bytesInSecond = bytesInLastSecond = 0;

    writeSize (numExisting, size);
    ++*numBeginnings;
    writeEnd (*data, false, false);

    if (numExisting == 0)
        callback.call();
}

void ScriptDownloadObject::progress (juce::int64 numBytes, juce::int64 size)
{
    const auto now = juce::Time::getMillisecondCounter();
    bytesInSecond = numBytes - bytesAtSecondStart;

    if (now - secondStart > 1000)
    {
        bytesInLastSecond = bytesInSecond.exchange (0);
        bytesAtSecondStart = numBytes;
        secondStart = now;
    }

    writeSize (numBytes, size);

    if (! std::exchange (hasTold, true))
        callback.call();
}

void ScriptDownloadObject::finish (bool success, bool hasBegun)
{
    if (success)
        writeSize (target.getSize(), target.getSize());
    else if (! hasBegun)
        writeSize (0, 0);

    tellEnd (success);
}

void ScriptDownloadObject::finishStop()
{
    if (! change (State::stopping, State::stopped))
        return;

    tellEnd (false);
}

void ScriptDownloadObject::writeSize (juce::int64 numBytes, juce::int64 size)
{
    SharedProperties (*data).write (DownloadIds::numTotal, size);
    SharedProperties (*data).write (DownloadIds::numDownloaded, numBytes);
}

/** The script may lag behind: then earlier news still wait for their turn. They mustn't say that it has finished, or the script would hear of
    its end more than once. */
void ScriptDownloadObject::tellEnd (bool success)
{
    const auto write = [data = data, success, numBeginnings = numBeginnings, number = numBeginnings->load()]
    {
        if (*numBeginnings == number)       // it hasn't begun anew meanwhile
            writeEnd (*data, true, success);
    };

    if (callback.isCallable())
        callback.call ({}, {}, write);
    else
        write();
}

} // namespace orva::ScriptingObjects
