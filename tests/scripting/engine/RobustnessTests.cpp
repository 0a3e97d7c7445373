#include "tests/scripting/engine/ScriptFixture.h"
#include "tests/support/player/RunLength.h"

#include <cstdlib>
#include <thread>

using namespace orva;
using namespace orva::test;

namespace
{
/** A script that uses most of the language and ends by itself. */
constexpr const char* workingScript = R"(
    const var list = [3, 1, 2]; reg counter = 0; global shared = 1;
    namespace Tools { const var factor = 2; reg last = 0; inline function scale (x, y) { local z = x * factor; last = z; return z + y; } }
    inline function total (values) { local sum = 0; for (v in values) sum += v; return sum; }
    function fact (n) { if (n < 2) return 1; return n * fact (n - 1); }
    function onNote (number, velocity) { local loudness = velocity / 127.0; counter += 1; for (i = 0; i < 4; i++) counter += Tools.scale (number, i) > 60 ? 1 : -1; }
    var object = {name: "a", 'b c': [1, {d: null}], f: function (x) { return this.name + x; }};
    list.sort(); list.push (fact (5), total (list)); object.f ("z").toUpperCase().split ("");
    switch (list.length) { case 1: case 5: counter++; break; default: counter--; }
    do { counter--; } while (counter > 0 && isDefined (object["b c"][1]));
    while (true) { if (++counter > 3) { break; } else { continue; } }
    var buffer = Buffer.create (4); buffer << 0.5; buffer[1] = Math.max (list[0], 2.5) % 3; shared = JSON.stringify (object).length;
)";

/** Splits at the borders of words, numbers and signs, so that mutations give whole tokens. */
juce::StringArray splitIntoTokens (const juce::String& code)
{
    juce::StringArray tokens;
    juce::String token;

    for (auto c : code.toStdString())
    {
        const auto isWord = juce::CharacterFunctions::isLetterOrDigit (c);

        if (token.isNotEmpty() && ! (isWord && juce::CharacterFunctions::isLetterOrDigit (token[token.length() - 1])))
            tokens.add (std::exchange (token, {}));

        token << juce::String::charToString (static_cast<juce::juce_wchar> (c));
    }

    tokens.add (token);
    return tokens;
}

juce::String mutate (const juce::StringArray& tokens, juce::Random& random)
{
    auto result = tokens;

    for (int i = random.nextInt (4); i >= 0; --i)
    {
        const auto at = random.nextInt (result.size()), other = random.nextInt (result.size());

        switch (random.nextInt (4))
        {
            case 0:  result.remove (at); break;
            case 1:  result.insert (at, result[other]); break;
            case 2:  result.strings.swap (at, other); break;
            default: result.set (at, result[other]); break;
        }
    }

    return result.joinIntoString ({});
}

juce::String repeat (const char* text, int times)      { return juce::String::repeatedString (text, times); }
} // namespace

TEST_SUITE ("Scripts that go wrong")
{
    TEST_CASE ("Endless scripts end with an error")
    {
        ScriptFixture script;
        script.engine.getRootObject().secondsAllowed = 0.1;

        for (auto* code : { "while (1) {}", "do { continue; } while (0);", "var i; for (;;) i = 1;", "var a = [1]; for (x in a) { for (;;) {} }",
                            "inline function f() { while (1) {} } f();" })
            CHECK (script.run (code).contains ("Execution timed out"));

        for (auto* code : { "function g() { g(); } g();", "var o = {}; o.f = function() { return this.f(); }; o.f();",
                            "inline function h (x) { return h (x + 1); } h (1);", "function e() { eval ('e()'); } e(); function s() { exec ('s();'); } s(); while (1) {}" })
            CHECK (script.run (code).isNotEmpty());
    }

    TEST_CASE ("An endless loop doesn't take all memory")
    {
        ScriptFixture script;
        CHECK (script.run ("var a = []; a[1 << 24] = 1; while (true) a.push (1);").contains ("The array is too long"));
    }

    TEST_CASE ("Shutdown stops a running script at once")
    {
        ScriptFixture script;
        std::thread runner ([&] { script.run ("Test.note ('started'); while (1) {}"); });

        while (! script.engine.getRootObject().isRunning())
            std::this_thread::yield();

        const auto start = juce::Time::getMillisecondCounter();
        script.engine.stop();
        runner.join();
        CHECK (juce::Time::getMillisecondCounter() - start < 2000);
        CHECK (script.run ("1;").isNotEmpty());
    }

    TEST_CASE ("Code and data of any depth")
    {
        ScriptFixture script;
        script.engine.getRootObject().secondsAllowed = 100.0;   // sanitizers are slow

        for (auto& code : { repeat ("(", 100000), repeat ("[", 100000), repeat ("{", 100000), repeat ("-", 100000) + "1;", repeat ("if (1) ", 100000) + ";",
                            "var x = 1" + repeat ("+1", 100000) + ";", "var o = {}; o" + repeat (".a", 100000) + ";", repeat ("function (x) {", 100000) })
            CHECK (script.run (code).isNotEmpty());

        CHECK (script.run ("var s = 1" + repeat (" + 1", 1000) + "; var list = 0; for (i = 0; i < 200000; i++) list = {next: list}; list = 0;"
                           "for (i = 0; i < 200000; i++) list = [list]; list = 0;").toStdString() == "");
        CHECK (static_cast<int> (script.get ("s")) == 1001);
    }

    TEST_CASE ("Broken encodings")
    {
        ScriptFixture script;

        for (auto* code : { "var x = '\xe2", "\xff\xfe", "var \xc3", "/* \xf0", "'\\u\xe2\x82" })
            CHECK (script.run (juce::String (juce::CharPointer_UTF8 (code))).isNotEmpty());
    }

    TEST_CASE ("Mutations of a working script neither hang nor crash")
    {
        const auto numMutations = isLongRun() ? 1000000 : 4000;
        const auto tokens = splitIntoTokens (workingScript);
        juce::Random random (randomTestSeed());

        {
            ScriptFixture script;
            REQUIRE (script.run (workingScript).toStdString() == "");
        }

        for (int i = 0; i < numMutations; ++i)
        {
            const auto code = mutate (tokens, random);
            CAPTURE (i);
            CAPTURE (code);

            ScriptFixture script;
            script.engine.getRootObject().secondsAllowed = 0.01;
            script.run (code);

            const juce::var arguments[] = { 60, 100 };
            script.engine.runCallbackByIndex (1, arguments);
            script.engine.rebuildDebugInformation();
        }
    }
}
