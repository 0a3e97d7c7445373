#pragma once

#include <functional>
#include "scripting/engine/api/ConstScriptingObject.h"
#include "scripting/processors/WeakCallbackHolder.h"

namespace orva::ScriptingObjects
{

/** A file that a script fetches from its server. The server's thread does it when no other one runs, and scripts may stop it, go on
    later, and try again. The file is there when it is whole.

    The callback is called when the download begins, at the first news of its progress, and at its end. */
class ScriptDownloadObject : public ConstScriptingObject
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<ScriptDownloadObject>;

    ScriptDownloadObject (ProcessorWithScriptingContent*, const juce::URL&, const juce::File& target, const juce::var& callback);

    juce::Identifier getObjectName() const override     { return "Download"; }
    bool objectExists() const override                  { return true; }

    bool isFor (const juce::URL& address, const juce::File& file) const     { return url == address && target == file; }

    //==============================================================================
    /** False when it is running, or has brought its file. */
    bool resume();

    /** Also before its turn has come. */
    bool stop();
    bool isRunning() const noexcept                     { return state == State::running; }
    double getProgress() const;
    juce::String getFullURL() const                     { return url.toString (false); }

    /** Nothing before the whole file has come. */
    juce::var getDownloadedTarget() const;

    /** Bytes in a second. */
    int getDownloadSpeed() const;

    //==============================================================================
    /** The script has asked for the same file once more: a download that has ended begins anew. */
    void repeat();

    // For the server's thread

    /** Fetches the file, if the script still wants it. */
    void fetch (const std::function<bool()>& shouldContinue);

    /** Tells the script that it has stopped. */
    void finishStop();

private:
    enum class State { waiting, connecting, running, stopping, stopped, failed, complete };

    bool change (State from, State to) noexcept         { return state.compare_exchange_strong (from, to); }
    void begin (juce::int64 numExisting, juce::int64 size);
    void progress (juce::int64 numBytes, juce::int64 size);
    void finish (bool success, bool hasBegun);
    void writeSize (juce::int64 numBytes, juce::int64 size);
    void tellEnd (bool success);

    const juce::URL url;
    const juce::File target;
    const juce::DynamicObject::Ptr data { new juce::DynamicObject() };      // what scripts see of the progress
    const std::shared_ptr<std::atomic<int>> numBeginnings { std::make_shared<std::atomic<int>> (0) };
    WeakCallbackHolder callback;

    std::atomic<State> state { State::waiting };

    // The server's thread only
    juce::uint32 secondStart = 0;
    juce::int64 bytesAtSecondStart = 0;
    bool hasTold = false;

    std::atomic<juce::int64> bytesInSecond { 0 }, bytesInLastSecond { 0 };
};

} // namespace orva::ScriptingObjects
