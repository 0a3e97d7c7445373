#pragma once

#include "base/data/VariantBuffer.h"
#include "scripting/engine/OrvaJavascriptEngine.h"

#include <doctest/doctest.h>
#include <functional>
#include <map>

namespace orva::test
{

/** Each thread says itself which lane it runs in. */
struct TestEnvironment : public ScriptEnvironment
{
    static inline thread_local script::Lane lane = script::Lane::background;

    script::Lane getCurrentLane() const override                                { return lane; }
    void report (const juce::String& text) const override                       { reports.add (text); }

    std::optional<juce::String> getEmbeddedScript (const juce::String& name) const override
    {
        return scripts.count (name) > 0 ? std::optional (scripts.at (name)) : std::nullopt;
    }

    std::map<juce::String, juce::String> scripts;
    mutable juce::StringArray reports;
};

/** "Test" in scripts, with functions of each argument count. */
class TestApi : public ApiClass
{
public:
    TestApi() : ApiClass (2)
    {
        addConstant ("Answer", 42);
        addFunction ("none", api<&TestApi::none>);
        addFunction ("same", api<&TestApi::same>);
        addFunction ("add", api<&TestApi::add>);
        addFunction ("join5", api<&TestApi::join5>);
        addFunction ("fail", api<&TestApi::fail>);
        addFunction ("stop", api<&TestApi::stop>);
        addFunction ("note", api<&TestApi::note>);
        addFunction ("callBack", api<&TestApi::runCallBack>);
    }

    juce::Identifier getObjectName() const override     { return "Test"; }

    juce::StringArray notes;
    std::function<void (int)> callBack;

private:
    void none() {}
    const juce::var& same (const juce::var& value) const        { return value; }
    int add (int a, int b) const noexcept                       { return a + b; }
    juce::String join5 (const juce::String& a, int b, double c, bool d, const juce::var& e)     { return a + juce::String (b) + juce::String (c) + (d ? "yes" : "no") + e.toString(); }
    void fail (const juce::String& text)                        { throw text; }
    void note (const juce::String& text)                        { notes.add (text); }
    void runCallBack (int number)                               { callBack (number); }

    void stop (int index)
    {
        script::Breakpoint breakpoint;
        breakpoint.index = index;
        breakpoint.line = 3;
        breakpoint.column = 5;
        throw breakpoint;
    }
};

/** The value and its kind: text in quotes, doubles with a point, arrays in brackets, properties in braces. */
inline juce::String describe (const juce::var& value)
{
    if (value.isVoid())                         return "void";
    if (value.isString())                       return "'" + value.toString() + "'";
    if (value.isBool())                         return value ? "true" : "false";
    if (value.isMethod())                       return "method";

    if (auto* elements = value.getArray())
    {
        juce::StringArray texts;

        for (auto& element : *elements)
            texts.add (describe (element));

        return "[" + texts.joinIntoString (" ") + "]";
    }

    if (dynamic_cast<DebugableObjectBase*> (value.getObject()) != nullptr)
        return DebugableObjectBase::getVarTypeName (value);

    if (auto* buffer = getBuffer (value))
    {
        juce::String text ("buffer");

        for (int i = 0; i < buffer->size; ++i)
            text << " " << buffer->getSample (i);

        return text;
    }

    if (auto* object = value.getDynamicObject())
    {
        juce::StringArray texts;

        for (auto& property : object->getProperties())
            texts.add (property.name + ":" + describe (property.value));

        return "{" + texts.joinIntoString (" ") + "}";
    }

    return value.toString();
}

/** An engine with the class "Test", a buffer factory and the callbacks onInit, onNote (number, velocity) and onEmpty. */
struct ScriptFixture
{
    ScriptFixture()
    {
        engine.registerApiClass (api.get());
        engine.setGlobals (new VariableObject());
        engine.getRootObject().setProperty ("Buffer", new VariantBuffer::Factory());
        engine.addCallback ("onInit", 0, 10.0);
        engine.addCallback ("onNote", 2, 10.0);
        engine.addCallback ("onEmpty", 0, 10.0);
    }

    /** Runs the code and returns its error, which is empty when there was none. */
    juce::String run (const juce::String& code)     { return engine.execute (code, true, "onInit").getErrorMessage(); }

    juce::var get (const juce::String& name)        { return engine.getRootObject().getValue (name); }

    const std::shared_ptr<TestEnvironment> sharedEnvironment = std::make_shared<TestEnvironment>();
    TestEnvironment& environment = *sharedEnvironment;
    juce::ReferenceCountedObjectPtr<TestApi> api { new TestApi() };
    OrvaJavascriptEngine engine { nullptr, sharedEnvironment };
};

/** Code that leaves its outcome in the variable r, and what `describe` says about it; or the error message without its place. */
struct ScriptCase
{
    const char* code;
    const char* expected;
};

/** Each case gets an engine of its own. */
inline void check (std::initializer_list<ScriptCase> cases)
{
    for (auto& c : cases)
    {
        CAPTURE (std::string (c.code));
        ScriptFixture script;
        script.engine.getRootObject().setProperty ("r", juce::var::undefined());

        const auto error = script.run (juce::CharPointer_UTF8 (c.code));
        const auto message = error.fromFirstOccurrenceOf (": ", false, false).trimEnd();
        const auto outcome = error.isEmpty() ? describe (script.get ("r")) : message;
        CHECK (outcome.toStdString() == std::string (c.expected));
    }
}

} // namespace orva::test
