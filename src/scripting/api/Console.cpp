#include "scripting/api/Console.h"
#include "core/controller/CodeHandler.h"
#include "core/controller/MainController.h"
#include "scripting/engine/run/DeepValues.h"
#include "scripting/engine/run/ObjectKind.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ScriptingApi
{

Console::Console (ProcessorWithScriptingContent* p)
    : ApiClass (0), ScriptingObject (p, p->asProcessor())
{
    addFunction ("print", api<&Console::print>);
    addFunction ("start", api<&Console::start>);
    addFunction ("stop", api<&Console::stop>);
    addFunction ("clear", api<&Console::clear>);
    addFunction ("assertTrue", api<&Console::assertTrue>);
    addFunction ("assertEqual", api<&Console::assertEqual>);
    addFunction ("assertIsDefined", api<&Console::assertIsDefined>);
    addFunction ("assertIsObjectOrArray", api<&Console::assertIsObjectOrArray>);
    addFunction ("assertLegalNumber", api<&Console::assertLegalNumber>);
}

void Console::print (const juce::var& value)
{
    if (ScriptComplaint::isListening())
        getScriptProcessor()->getController()->getCodeHandler().writeToConsole (value.isObject() ? DebugableObjectBase::getTextForValue (value) : value.toString(),
                                                                                CodeHandler::Message, getProcessor());
}

void Console::start()
{
    startTime = juce::Time::getMillisecondCounterHiRes();
}

void Console::stop()
{
    if (ScriptComplaint::isListening())
        print (juce::String (juce::Time::getMillisecondCounterHiRes() - startTime, 3) + " ms");
}

void Console::clear()
{
    getScriptProcessor()->getController()->getCodeHandler().requestClear();
}

//==============================================================================
/** Finite, and no denormal. */
static bool isLegal (float number)
{
    return number == 0.0f || std::isnormal (number);
}

void Console::assertTrue (const juce::var& condition)
{
    if (! static_cast<bool> (condition))
        reportObjectError ([] { return "Assertion failure: condition is false"; });
}

void Console::assertEqual (const juce::var& first, const juce::var& second)
{
    if (! script::isEqual (first, second))
        reportObjectError ([] { return "Assertion failure: values are unequal"; });
}

void Console::assertIsDefined (const juce::var& value)
{
    if (value.isUndefined() || value.isVoid())
        reportObjectError ([] { return "Assertion failure: value is undefined"; });
}

void Console::assertIsObjectOrArray (const juce::var& value)
{
    if (! (value.isObject() || value.isArray()))
        reportObjectError ([&] { return "Assertion failure: value is not object or array. Type: " + script::getTypeName (value); });
}

void Console::assertLegalNumber (const juce::var& value)
{
    if (script::getTypeName (value) != "number")
        reportObjectError ([&] { return "Assertion failure: value is not a number. Type: " + script::getTypeName (value) + " Value: " + value.toString(); });

    if (! isLegal (static_cast<float> (static_cast<double> (value))))
        reportObjectError ([&] { return "Assertion failure: value is not a legal number. Value: " + value.toString(); });
}

} // namespace orva::ScriptingApi
