#include "scripting/processors/WeakCallbackHolder.h"
#include "core/controller/MainController.h"
#include "core/threads/JavascriptThreadPool.h"
#include "scripting/engine/api/CallbackArgument.h"
#include "scripting/processors/JavascriptProcessor.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva
{

static bool isScriptFunction (juce::ReferenceCountedObject* object)
{
    return dynamic_cast<script::FunctionObject*> (object) != nullptr || dynamic_cast<script::InlineFunction::Object*> (object) != nullptr;
}

WeakCallbackHolder::WeakCallbackHolder (ProcessorWithScriptingContent* owner, const juce::var& function, int numArguments)
    : ScriptingObject (owner, owner->asProcessor()), expectedArgumentCount (numArguments)
{
    if (auto* script = owner->asJavascriptProcessor())
        engineRef = script->getScriptEngine();

    auto* object = function.getObject();

    if (! isScriptFunction (object))
    {
        if (function.isUndefined())
            ScriptComplaint::add ([] { return "undefined is no function"; });
        else if (! function.isVoid())
            reportObjectError ([&] { return function.toString().quoted() + " is no function"; });

        return;
    }

    functionRef = dynamic_cast<DebugableObjectBase*> (object);

    // Written in place: nobody else holds it.
    if (object->getReferenceCount() == 1)
        strongFunctionRef = function;
}

WeakCallbackHolder::WeakCallbackHolder (const WeakCallbackHolder&) = default;

WeakCallbackHolder& WeakCallbackHolder::operator= (WeakCallbackHolder&& other) noexcept
{
    isHighPriority = other.isHighPriority;
    expectedArgumentCount = other.expectedArgumentCount;
    lastResult = other.lastResult;
    strongFunctionRef = other.strongFunctionRef;
    functionRef = other.functionRef;
    thisObjectRef = other.thisObjectRef;
    engineRef = other.engineRef;
    boundArguments.swapWith (other.boundArguments);
    return *this;
}

WeakCallbackHolder::~WeakCallbackHolder() = default;

void WeakCallbackHolder::clear()
{
    functionRef = nullptr;
    thisObjectRef = nullptr;
    engineRef = nullptr;
    boundArguments.clear();
    strongFunctionRef = juce::var();
}

static juce::var toVar (DebugableObjectBase* object)
{
    return juce::var (dynamic_cast<juce::ReferenceCountedObject*> (object));
}

void WeakCallbackHolder::holdStrongReference()
{
    if (functionRef != nullptr)
        strongFunctionRef = toVar (functionRef.get());
}

//==============================================================================
void WeakCallbackHolder::call (std::span<const juce::var> arguments, RepeatedTask::Token token, std::function<void()> prepare) const
{
    // A question to a person may be answered when the module is gone. Its engine goes first.
    if (! isCallable())
        return;

    auto* controller = getScriptProcessor()->getController();

    // The scripting thread's queue takes nothing from the audio thread, so don't even allocate there.
    if (controller->getKillStateHandler().isOnAudioThread())
        return;

    if (expectedArgumentCount > static_cast<int> (arguments.size()))
        reportObjectError ([&] { return "Too few arguments: " + juce::String (arguments.size()) + ", (Expected: " + juce::String (expectedArgumentCount) + ")"; });

    auto task = *this;
    task.boundArguments.addArray (arguments.data(), static_cast<int> (arguments.size()));

    auto& pool = controller->getJavascriptThreadPool();
    auto* script = getScriptProcessor()->asJavascriptProcessor();
    const auto run = [task, token, prepare = std::move (prepare)] (ScriptTaskTarget* target) mutable
    {
        if (prepare != nullptr)
            prepare();

        return task (target);
    };

    using Kind = JavascriptThreadPool::Task::Kind;
    const auto* event = arguments.empty() ? nullptr : dynamic_cast<const CallbackArgument*> (arguments.front().getObject());

    if (event != nullptr && event->isMovement)
        pool.addMovement ({ thisObjectRef.get() }, script, run);
    else
        pool.addJob (isHighPriority ? Kind::HighPriorityCallback : Kind::LowPriorityCallback, script, run);
}

juce::Result WeakCallbackHolder::callNow (std::span<const juce::var> arguments, juce::var* returnValue)
{
    if (engineRef == nullptr)
    {
        clear();
        return juce::Result::fail ("Engine is dangling");
    }

    if (functionRef != nullptr)
    {
        const auto function = toVar (functionRef.get()), thisObject = toVar (thisObjectRef.get());
        const auto result = engineRef->callExternalFunction (function, { thisObject, arguments.data(), static_cast<int> (arguments.size()) }, &lastResult);

        if (returnValue != nullptr)
            *returnValue = result;
    }

    return lastResult;
}

juce::Result WeakCallbackHolder::operator() (ScriptTaskTarget*)
{
    const auto arguments = boundArguments;
    return callNow ({ arguments.data(), static_cast<size_t> (arguments.size()) });
}

} // namespace orva
