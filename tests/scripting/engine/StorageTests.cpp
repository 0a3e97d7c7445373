#include "tests/scripting/engine/ScriptFixture.h"

using namespace orva::test;

// The engine reads values in many short ways that depend on where they are kept. None of them may change what a script means.

namespace
{
/** Code with two values in x and y, or in what stands for them, and a statement that uses them. */
struct Storage
{
    const char* code;
    const char* x = "x";
    const char* y = "y";
    bool isAssignable = true;
};

constexpr Storage rootVariables { "var x = $V; var y = $W; $S" };

constexpr Storage storages[] =
{
    { "reg x = $V; reg y = $W; $S" },
    { "global x = $V; global y = $W; $S" },
    { "namespace N { reg x = $V; reg y = $W; $S }" },
    { "inline function f() { local x = $V; local y = $W; $S } f();" },
    { "reg y = $W; inline function f() { local x = $V; $S } f();" },
    { "function f() { var x = $V; var y = $W; $S } f();" },
    { "function f (x, y) { $S } f ($V, $W);" },
    { "function g() { $S } function f (x, y) { g(); } f ($V, $W);" },
    { "function onNote (a, b) { local x = $V; local y = $W; $S }" },
    { "for (x in [$V]) for (y in [$W]) { $S }" },
    { "const var o = {x: $V, y: $W}; $S", "o.x", "o['y']" },
    { "inline function f (o) { $S } f ([$V, $W]);", "o[0]", "o[1]" },

    { "const var x = $V; const var y = $W; $S", "x", "y", false },
    { "inline function f (x, y) { $S } f ($V, $W);", "x", "y", false },
    { "var v = $V; var w = $W; function onNote (x, y) { $S }", "x", "y", false },
    { "$S", "($V)", "($W)", false },
    { "inline function id (v) { return v; } $S", "id ($V)", "Test.same ($W)", false }
};

constexpr const char* reading[] =
{
    "r = [$x, !$x, isDefined ($x), typeof $x, $x.length, $x[1]];",
    "r = [$x ? 1 : 2, $x && $y, $x || $y, $x == $y, $x !== $y];",
    "r = [$x < $y, $x >= $y];",
    "r = 0; if ($x) r += 1; if (!$x) r += 2; if ($x > $y) r += 4; if ($x && 1) r += 8;",
    "r = 0; while ($x) { r = 1; break; } do { r += 2; if (r > 5) break; } while ($y); for (; $x;) { r += 10; break; }",
    "r = 0; switch ($x) { case $y: r = 1; break; case 'abc': r = 2; break; default: r = 3; }",
    "r = 0; for (e in $x) { r += e; }",
    "r = $x + $y;",
    "r = $x - $y * 2;",
    "r = $x | $y;",
    "r = 10 / $x % $y;",
    "r = $x.indexOf ($y);"
};

constexpr const char* writing[] =
{
    "r = [$x++, $x, --$x];",
    "$x += $y; r = $x;",
    "r = [$x, $x = $y, $x];",
    "r = $x + ($x = 5);"
};

constexpr const char* values[] = { "undefined", "3", "2.5", "'abc'", "[1, 2]", "(1 < 2)" };

struct Outcome { juce::String code, result; };

Outcome run (const Storage& storage, const char* statement, const char* v, const char* w)
{
    const auto code = juce::String (storage.code).replace ("$S", statement)
                                                 .replace ("$x", storage.x).replace ("$y", storage.y)
                                                 .replace ("$V", v).replace ("$W", w);

    ScriptFixture script;
    script.engine.getRootObject().setProperty ("r", juce::var::undefined());
    auto result = script.engine.execute (code, true, "onInit");

    if (script.engine.isCallbackDefined (1))
    {
        const juce::var arguments[] = { script.get ("v"), script.get ("w") };
        script.engine.runCallbackByIndex (1, arguments, &result);
    }

    return { code, result.wasOk() ? describe (script.get ("r")) : result.getErrorMessage().fromFirstOccurrenceOf (": ", false, false) };
}
} // namespace

TEST_SUITE ("Script language")
{
    TEST_CASE ("A value means the same wherever it is kept")
    {
        const auto compare = [] (const char* statement, bool writes)
        {
            for (auto* v : values)
            {
                for (auto* w : values)
                {
                    const auto expected = run (rootVariables, statement, v, w);

                    for (auto& storage : storages)
                    {
                        if (storage.isAssignable || ! writes)
                        {
                            const auto outcome = run (storage, statement, v, w);
                            CHECK_MESSAGE (outcome.result == expected.result, outcome.code << " gives " << outcome.result << ", and " << expected.code << " " << expected.result);
                        }
                    }
                }
            }
        };

        for (auto* statement : reading)     compare (statement, false);
        for (auto* statement : writing)     compare (statement, true);
    }
}
