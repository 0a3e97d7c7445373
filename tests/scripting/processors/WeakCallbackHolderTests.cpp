#include "scripting/processors/WeakCallbackHolder.h"
#include "tests/scripting/ScriptInstance.h"
#include "tests/support/Messages.h"

using namespace orva;
using namespace orva::test;

TEST_CASE ("Weak callback holder: calls a function as long as the script has it")
{
    ScriptInstance instance;
    REQUIRE (instance.compile ("var seen = 0; var f = function (a, b) { seen = a; }; inline function g (a) { seen = a; } var h = g;") == "");

    const auto makeHolder = [&] (const juce::var& function) { return WeakCallbackHolder (&instance.script, function, 2); };
    const auto getSeen = [&] { return static_cast<int> (instance.get ("seen")); };
    const juce::var arguments[] = { 5 };

    auto named = makeHolder (instance.get ("f")), inlined = makeHolder (instance.get ("h"));
    named.call (arguments);
    CHECK (getSeen() == 5);
    CHECK (inlined.callNow (arguments).wasOk());

    for (auto& noFunction : { juce::var (3), juce::var ("f"), juce::var() })
        CHECK (! makeHolder (noFunction).isCallable());

    // On the scripting thread, once audio runs
    const BackgroundAudio audio (instance);
    named.setHighPriority();
    const juce::var other[] = { 7 };
    named.call (other);
    CHECK (waitUntil ([&] { return getSeen() == 7; }));

    bool wasCompiled = false;
    instance.script.compileScript ([&] (auto&) { wasCompiled = true; });
    CHECK (waitUntil ([&] { return wasCompiled; }));
    CHECK (! named.isCallable());
    CHECK (named.callNow (other).getErrorMessage() == "Engine is dangling");
}
