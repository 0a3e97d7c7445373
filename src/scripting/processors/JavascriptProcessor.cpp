#include "scripting/processors/JavascriptProcessor.h"
#include <set>
#include "base/variables/SharedArray.h"
#include "base/variables/SharedProperties.h"
#include "core/controller/CodeHandler.h"
#include "core/controller/ControlSelection.h"
#include "core/controller/MainController.h"
#include "core/settings/GlobalSettingManager.h"
#include "core/settings/OrvaSettings.h"
#include "core/threads/LockHelpers.h"
#include "scripting/api/Console.h"
#include "scripting/api/Engine.h"
#include "scripting/content/Content.h"
#include "scripting/dsp/LibraryLoader.h"
#include "scripting/processors/InstanceScriptEnvironment.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva
{

JavascriptProcessor::JavascriptProcessor (MainController* c)
    : ComplexDataHolder (c), NetworkHolder (c), mainController (c), environment (std::make_shared<InstanceScriptEnvironment> (*c, *this)),
      engine (createEngine())
{
    juce::ValueTree desktop ("ContentProperties");
    desktop.setProperty ("DeviceType", "Desktop", nullptr);
    interfaceData.appendChild (desktop, nullptr);
}

JavascriptProcessor::~JavascriptProcessor()
{
    jassert (engine == nullptr);    // the module's destructor deletes it
}

ProcessorWithScriptingContent& JavascriptProcessor::getContentPart() const
{
    return dynamic_cast<ProcessorWithScriptingContent&> (const_cast<JavascriptProcessor&> (*this));
}

Processor* JavascriptProcessor::getTaskProcessor() noexcept
{
    return dynamic_cast<Processor*> (this);
}

juce::var JavascriptProcessor::getSetting (const juce::Identifier& id) const
{
    return mainController->getGlobalSettingManager().getSettings().getSetting (id);
}

int JavascriptProcessor::getCodeFontSize() const
{
    return static_cast<int> (juce::jmax (14.0f, static_cast<float> (getSetting (SettingIds::CodeFontSize))));
}

juce::Path JavascriptProcessor::createScriptSymbol()
{
    juce::Path left;
    left.startNewSubPath (40.0f, 0.0f);
    left.quadraticTo (20.0f, 0.0f, 20.0f, 20.0f);
    left.lineTo (20.0f, 35.0f);
    left.quadraticTo (20.0f, 50.0f, 5.0f, 50.0f);
    left.quadraticTo (20.0f, 50.0f, 20.0f, 65.0f);
    left.lineTo (20.0f, 80.0f);
    left.quadraticTo (20.0f, 100.0f, 40.0f, 100.0f);

    auto both = left;
    both.addPath (left, juce::AffineTransform::scale (-1.0f, 1.0f).translated (100.0f, 0.0f));

    juce::Path outline;
    juce::PathStrokeType (8.0f).createStrokedPath (outline, both);
    return outline;
}

//==============================================================================
void JavascriptProcessor::registerEffectClasses (OrvaJavascriptEngine& script)
{
    auto& part = getContentPart();

    script.getRootObject().setProperty ("Content", part.getScriptingContent());
    script.registerApiClass (new ScriptingApi::Engine (&part));
    script.registerApiClass (new ScriptingApi::Console (&part));
    registerSignalClasses (script);
}

void JavascriptProcessor::registerSignalClasses (OrvaJavascriptEngine& script)
{
    if (libraries == nullptr)
        libraries = new LibraryLoader (&getContentPart());

    script.getRootObject().setProperty ("Libraries", libraries.get());
    script.getRootObject().setProperty ("Buffer", new VariantBuffer::Factory());
}

//==============================================================================
std::unique_ptr<OrvaJavascriptEngine> JavascriptProcessor::createEngine()
{
    auto newEngine = std::make_unique<OrvaJavascriptEngine> (this, environment);
    newEngine->addBreakpointListener (this);
    return newEngine;
}

/** The audio thread holds its lock while it sets controls as the host wants them. */
void JavascriptProcessor::shutAudioOut()
{
    const LockHelpers::SafeLock lock (mainController, LockHelpers::Type::AudioLock);
    audioAccess.install (nullptr);
}

void JavascriptProcessor::replaceEngine (std::unique_ptr<OrvaJavascriptEngine> newEngine)
{
    // Other users of the engine hold the script lock, too.
    jassert (LockHelpers::isLockedBySameThread (mainController, LockHelpers::Type::ScriptLock));

    environment->dropWaitingCalls();

    const juce::SpinLock::ScopedLockType lock (engineLock);
    std::swap (engine, newEngine);
}

/** The root object that runs the script, for callers without the script lock: null when it has ended for good. */
OrvaJavascriptEngine::RootObject::Ptr JavascriptProcessor::getRunner()
{
    const juce::SpinLock::ScopedLockType lock (engineLock);
    return engine != nullptr ? &engine->getRootObject() : nullptr;
}

bool JavascriptProcessor::stopRunningScript()
{
    const auto runner = getRunner();

    if (runner == nullptr || ! runner->isRunning())
        return false;

    runner->stop();
    return true;
}

/** Whether the value is, or contains, an object that belongs to the module. */
static bool containsObjectOf (const ProcessorWithScriptingContent& module, const juce::var& value, std::set<const void*>& seen)
{
    const auto isIn = [&] (const juce::var& element) { return containsObjectOf (module, element, seen); };

    if (value.isArray())
    {
        if (! seen.insert (value.getArray()).second)
            return false;

        const SharedArray array (value);
        juce::var element;

        for (int i = 0; array.read (i, element); ++i)
            if (isIn (std::exchange (element, {})))
                return true;

        return false;
    }

    if (const auto* object = dynamic_cast<ScriptingObject*> (value.getObject()))
        return object->getScriptProcessor() == &module;

    auto* object = value.getDynamicObject();

    if (object == nullptr || ! seen.insert (object).second)
        return false;

    const auto properties = SharedProperties (*object).copy();
    return std::any_of (properties.begin(), properties.end(), [&] (auto& property) { return isIn (property.value); });
}

/** Other scripts would go on using objects of a module that is gone. */
void JavascriptProcessor::takeObjectsOutOfGlobals()
{
    auto& globals = mainController->getGlobalVariables().getVariables();

    for (int i = 0; i < globals.size(); ++i)
    {
        std::set<const void*> seen;

        if (containsObjectOf (getContentPart(), globals[i].value.get(), seen))
            globals[i].value.set (juce::var::undefined());
    }
}

void JavascriptProcessor::endScript()
{
    isEnding = true;

    if (const auto runner = getRunner())
        runner->stop();
}

void JavascriptProcessor::deleteEngine()
{
    endScript();
    mainController->getControlSelection().clear();

    const LockHelpers::SafeLock lock (mainController, LockHelpers::Type::ScriptLock);
    dropTasks();
    shutAudioOut();
    replaceEngine (nullptr);
    takeObjectsOutOfGlobals();
    releaseNetworks();
}

bool JavascriptProcessor::readProvider (const std::function<void (ApiProviderBase&)>& function)
{
    constexpr auto longestWait = 0.005;
    const LockHelpers::TryLock lock (*mainController, LockHelpers::Type::ScriptLock, longestWait);

    if (! lock.isLocked() || engine == nullptr)
        return false;

    const juce::ScopedLock rowsLock (engine->getRootObject().specialData.debugLock);
    function (*engine);
    return true;
}

void JavascriptProcessor::extendTimeOut (int milliseconds)
{
    if (engine != nullptr)
        engine->extendTimeout (milliseconds);
}

//==============================================================================
juce::var JavascriptProcessor::runCallback (int callbackIndex, std::span<const juce::var> arguments)
{
    juce::var returned;

    withEngine ([&] (OrvaJavascriptEngine& script)
    {
        if (! script.isCallbackDefined (callbackIndex))
            return;

        auto result = juce::Result::ok();
        juce::String report;
        returned = script.runCallbackByIndex (callbackIndex, arguments, &result, &report);
        setLastResult (result, report);
    });

    return returned;
}

void JavascriptProcessor::runControlCallback (ScriptingApi::ScriptComponent& component, const juce::var& value)
{
    const juce::var arguments[] = { &component, value };
    const auto function = component.getControlCallback();

    if (! function.isObject())
    {
        runCallback (getContentPart().getControlCallbackIndex(), arguments);
        return;
    }

    withEngine ([&] (OrvaJavascriptEngine& script)
    {
        auto result = juce::Result::ok();
        juce::String report;
        script.runInlineFunction (function, arguments, 2, &result, &report);
        setLastResult (result, report);
    });
}

juce::String JavascriptProcessor::getExternalScriptName() const
{
    const juce::SpinLock::ScopedLockType lock (textLock);
    return externalScriptName;
}

juce::Result JavascriptProcessor::getLastResult() const
{
    const juce::SpinLock::ScopedLockType lock (textLock);
    return hasFailed ? juce::Result::fail (errorMessage) : juce::Result::ok();
}

void JavascriptProcessor::setLastResult (const juce::Result& result, const juce::String& report)
{
    if (result.failed())
    {
        auto message = result.getErrorMessage();    // the old one is released outside the lock

        {
            const juce::SpinLock::ScopedLockType lock (textLock);
            std::swap (errorMessage, message);
        }

        if (message != result.getErrorMessage())
        {
            const auto file = getExternalScriptName();
            const auto text = report.isNotEmpty() ? report : (file.isNotEmpty() ? file + ": " : juce::String()) + result.getErrorMessage();
            mainController->getCodeHandler().writeToConsole (text, CodeHandler::Error, getTaskProcessor());
        }
    }

    hasFailed = result.failed();
}

void JavascriptProcessor::forgetLastResult()
{
    const juce::SpinLock::ScopedLockType lock (textLock);
    errorMessage.clear();
    hasFailed = false;
}

//==============================================================================
void JavascriptProcessor::breakpointWasHit (int index)
{
    for (size_t i = 0; i < breakpoints.size(); ++i)
        breakpoints[i].hit = static_cast<int> (i) == index;

    breakpointListeners.call ([index] (auto& listener) { listener.breakpointWasHit (index); });
    repaintUpdater.triggerAsyncUpdate();
}

} // namespace orva
