#include "scripting/objects/TimerObject.h"
#include "base/variables/SharedProperties.h"
#include "core/controller/MainController.h"
#include "core/threads/JavascriptThreadPool.h"
#include "scripting/processors/JavascriptProcessor.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ScriptingObjects
{

static const juce::Identifier callbackId ("callback");

/** Makes a method of the timer from a member function that takes the first argument. */
template <auto function>
static juce::var callTimer (const juce::var::NativeFunctionArgs& args)
{
    if (auto* timer = dynamic_cast<TimerObject*> (args.thisObject.getObject()))
        (timer->*function) (args.numArguments > 0 ? args.arguments[0] : juce::var::undefined());

    return juce::var::undefined();
}

TimerObject::TimerObject (ProcessorWithScriptingContent* p)
    : DynamicScriptingObject (p, p->asProcessor()),
      ControlledObject (p->getController(), true),
      script (p->asJavascriptProcessor())
{
    setMethod ("startTimer", callTimer<&TimerObject::startTimer>);
    setMethod ("stopTimer", callTimer<&TimerObject::stopTimer>);
    setMethod ("setTimerCallback", callTimer<&TimerObject::setTimerCallback>);
}

TimerObject::~TimerObject()
{
    timer.stopTimer();
}

void TimerObject::startTimer (const juce::var& interval)
{
    if (static_cast<int> (interval) <= 10)
        throw juce::String ("Go easy on the timer");

    timer.startTimer (interval);
}

void TimerObject::setTimerCallback (const juce::var& function)
{
    if (dynamic_cast<script::FunctionObject*> (function.getObject()) == nullptr)
        throw juce::String ("You need to pass in a function for the timer callback");

    if (auto* processor = dynamic_cast<JavascriptProcessor*> (script.get()))
        callbackEngine = processor->getEngineForThisThread();

    SharedProperties (*this).write (callbackId, function);
}

//==============================================================================
void TimerObject::postCallback()
{
    juce::var function;

    if (script == nullptr || ! SharedProperties (*this).read (callbackId, function))
        return;

    const auto run = [self = juce::WeakReference<TimerObject> (this), function] (ScriptTaskTarget* target)
    {
        const juce::ReferenceCountedObjectPtr<TimerObject> timer (self.get());
        return timer != nullptr ? timer->runCallback (*dynamic_cast<JavascriptProcessor*> (target), function) : juce::Result::ok();
    };

    getController()->getJavascriptThreadPool().addJob (JavascriptThreadPool::Task::Kind::LowPriorityCallback, script, run);
}

juce::Result TimerObject::runCallback (JavascriptProcessor& processor, const juce::var& function)
{
    auto* engine = processor.getScriptEngine();
    auto result = juce::Result::ok();

    if (engine != nullptr && engine == callbackEngine)
        engine->callExternalFunction (function, { juce::var (this), nullptr, 0 }, &result);
    else
        timer.stopTimer();

    if (result.failed())
        timer.stopTimer();

    return result;
}

} // namespace orva::ScriptingObjects
