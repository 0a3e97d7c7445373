#pragma once

#include "nodes/algorithm/NodeProperty.h"

namespace orva
{
class JavascriptProcessor;
class OrvaJavascriptEngine;
}

namespace scriptnode
{

/** The property "Callback": an inline function of the module's script, by its name or as "Namespace.name".

    It is looked up at each call, so it may come and go with every compilation. */
class ScriptFunctionManager : public NodeProperty
{
public:
    ScriptFunctionManager() : NodeProperty ("Callback", "undefined", true) {}

    /** Audio thread: what the function makes of the value, or the value itself without a function. */
    double callWithDouble (double value) noexcept;

private:
    struct FunctionName
    {
        juce::Identifier nameSpace, function;
    };

    struct Error
    {
        bool operator== (const Error&) const = default;

        const OrvaJavascriptEngine* engine = nullptr;    // each compilation makes another
        juce::String message;
    };

    void valueChanged (const juce::var& newValue) override;

    /** Tells the user, but not again at each call. */
    void report (const Error&);

    // Under the network lock
    JavascriptProcessor* script = nullptr;
    FunctionName name;
    Error lastError;
};

} // namespace scriptnode
