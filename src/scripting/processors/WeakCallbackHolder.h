#pragma once

#include "base/threads/RepeatedTask.h"
#include "base/threads/WeakReference.h"
#include "scripting/engine/OrvaJavascriptEngine.h"
#include "scripting/engine/api/ScriptingObject.h"
#include "scripting/ScriptingNames.h"

namespace orva
{

class ScriptTaskTarget;

/** A script function that native code calls later. It lives as long as its script, unless the holder is told to keep it.

    `call` posts it to the scripting thread. When the script is compiled again, holders of its old functions do nothing any more.

        WeakCallbackHolder onMouse;
        onMouse = WeakCallbackHolder (getScriptProcessor(), functionFromScript, 1);
        onMouse.setHighPriority();
        onMouse.call ({ &event, 1 }); */
class WeakCallbackHolder : private ScriptingObject
{
public:
    /** Anything but a script function makes a holder that does nothing. */
    WeakCallbackHolder (ProcessorWithScriptingContent*, const juce::var& function, int expectedArgumentCount);

    WeakCallbackHolder (const WeakCallbackHolder&);
    WeakCallbackHolder& operator= (WeakCallbackHolder&&) noexcept;
    ~WeakCallbackHolder() override;

    /** Runs before tasks without priority. */
    void setHighPriority() noexcept                             { isHighPriority = true; }

    /** The object that the function sees as `this`. */
    void setThisObject (DebugableObjectBase* object)            { thisObjectRef = object; }

    /** Keeps the function alive from now on. */
    void holdStrongReference();

    /** True while the function and its engine exist. */
    bool isCallable() const noexcept                            { return functionRef != nullptr && engineRef != nullptr; }

    /** Any thread; on the audio thread it does nothing. Whoever owns the holder must not change it meanwhile. The token lives until the
        function has returned. What has to be so for this call, and not for earlier ones that still wait, is done by `prepare`. */
    void call (std::span<const juce::var> arguments = {}, RepeatedTask::Token = {}, std::function<void()> prepare = {}) const;

    /** Runs the function at once, with the script lock held. */
    juce::Result callNow (std::span<const juce::var> arguments = {}, juce::var* returnValue = nullptr);

    /** A task of the scripting thread: runs the function with the arguments that were added to this copy. */
    juce::Result operator() (ScriptTaskTarget*);

    /** Forgets the function. */
    void clear();

private:
    bool isHighPriority = false;
    int expectedArgumentCount;
    juce::Result lastResult = juce::Result::ok();
    juce::Array<juce::var> boundArguments;
    juce::var strongFunctionRef;
    WeakReference<DebugableObjectBase> functionRef, thisObjectRef;
    WeakReference<OrvaJavascriptEngine> engineRef;
};

} // namespace orva
