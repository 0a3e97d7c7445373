#include "nodes/algorithm/ScriptFunctionManager.h"
#include "core/controller/CodeHandler.h"
#include "core/controller/MainController.h"
#include "nodes/network/NodeBase.h"
#include "scripting/processors/JavascriptProcessor.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace scriptnode
{

void ScriptFunctionManager::valueChanged (const juce::var& newValue)
{
    const auto toIdentifier = [] (const juce::String& text)    { return text.isEmpty() ? juce::Identifier() : juce::Identifier (text); };

    const auto text = newValue.toString();
    const auto isQualified = text.containsChar ('.');
    FunctionName newName { isQualified ? toIdentifier (text.upToFirstOccurrenceOf (".", false, false)) : juce::Identifier ("root"),
                           toIdentifier (isQualified ? text.fromFirstOccurrenceOf (".", false, false) : text) };

    const NetworkLock::ScopedLockType sl (getNode().getLink().networkLock);
    script = dynamic_cast<JavascriptProcessor*> (getNode().getScriptProcessor());
    std::swap (name, newName);
}

double ScriptFunctionManager::callWithDouble (double value) noexcept
{
    auto result = value;

    if (script != nullptr && name.function.isValid())
        script->withEngine ([&] (OrvaJavascriptEngine& engine)
        {
            const juce::var argument (value);
            const auto* nameSpace = engine.getRootObject().specialData.findNamespace (name.nameSpace);

            if (auto* function = nameSpace != nullptr ? nameSpace->findInlineFunction (name.function) : nullptr)
            {
                auto outcome = juce::Result::ok();
                juce::String place;
                result = engine.runInlineFunction (juce::var (function), &argument, 1, &outcome, &place);

                if (outcome.failed())
                    report ({ &engine, place.isNotEmpty() ? place : outcome.getErrorMessage() });
            }
        });

    return std::isfinite (result) ? result : value;
}

void ScriptFunctionManager::report (const Error& error)
{
    if (error == lastError)
        return;

    lastError = error;
    getNode().getLink().controller.getCodeHandler().writeToConsole (name.function.toString() + ": " + error.message, CodeHandler::Error, script->getTaskProcessor());
}

} // namespace scriptnode
