#include <future>
#include "tests/snex/support/Programs.h"
#include "tests/support/Messages.h"

using namespace snex::jit;

static JitCompiledFunctionClass::Ptr compile (GlobalScope& scope, const juce::String& code)
{
    scope.addOptimizationPass ("Inlining");     // as in the playground
    scope.breakpointHandler.active = true;
    Compiler compiler (scope);
    const auto result = compiler.compileToFunctionClass (code);
    REQUIRE (compiler.getCompileResult().getErrorMessage() == "");
    return result;
}

TEST_CASE ("Signal language: a breakpoint halts the program and shows its variables")
{
    GlobalScope scope;
    const auto program = compile (scope, "double total = 2.0; int f (int a)\n{ float b = 0.5f;\nConsole.stop (a > 1);\nreturn a + (int)b; }");
    const auto f = program->getFunction (NamespacedIdentifier ("f"));
    auto& handler = scope.breakpointHandler;

    CHECK (f.call<int> (1) == 1);

    auto run = std::async (std::launch::async, [&] { return f.call<int> (7); });
    REQUIRE (orva::test::waitUntil ([&] { return ! handler.running; }));
    CHECK (handler.line == 3);
    REQUIRE (handler.numUsedEntries == 3);
    CHECK (handler.entries[0].symbol.toString() == "int f::a");
    CHECK (handler.entries[0].value.toString() == "7");
    CHECK (handler.entries[1].value.toString() == "0.5f");
    CHECK (handler.entries[1].marker == 0);
    CHECK (handler.entries[2].symbol.toString() == "double total");
    CHECK (handler.entries[2].value.toString() == "2.");
    CHECK (handler.entries[2].marker == 1);

    handler.resume();
    CHECK (run.get() == 7);
}

TEST_CASE ("Signal language: a breakpoint in a called function tells its own line, not that of the call")
{
    GlobalScope scope;
    const auto program = compile (scope, "int g (int a)\n{ Console.stop (1); return a; }\nint f (int a)\n{ return g (a); }");
    scope.breakpointHandler.abort();
    program->getFunction (NamespacedIdentifier ("f")).call<int> (1);
    CHECK (scope.breakpointHandler.line == 2);
}

TEST_CASE ("Signal language: a breakpoint doesn't look for variables that don't exist there")
{
    GlobalScope scope;
    const auto program = compile (scope, "span<int, 4> s; wrap<4> w; int f (int a) { if (a > 5) { int& r = s[w]; r = 1; } for (auto& x : s) { x += 1; } Console.stop (1); return a; }");
    scope.breakpointHandler.abort();
    program->getFunction (NamespacedIdentifier ("f")).call<int> (1);
    CHECK (scope.breakpointHandler.numUsedEntries == 1);
}

TEST_CASE ("Signal language: a breakpoint in an inlined function shows the numbers that it was called with")
{
    GlobalScope scope;
    scope.addOptimizationPass ("Inlining");
    const auto program = compile (scope, "int g (int a, double b) { Console.stop (1); return a; } int f (int x) { return g (7, 0.25) + g (x, 1.0) + g (9, 0.5); }");
    scope.breakpointHandler.abort();
    program->getFunction (NamespacedIdentifier ("f")).call<int> (1);
    CHECK (scope.breakpointHandler.entries[0].value.toString() == "9");
    CHECK (scope.breakpointHandler.entries[1].value.toString() == "0.5");
}

TEST_CASE ("Signal language: a program that would run for hours can be aborted")
{
    GlobalScope scope;
    const auto program = compile (scope, "span<int, 1000000> d; int f (int a) { for (auto& x : d) { for (auto& y : d) { a += y; } } return a; }");
    const auto f = program->getFunction (NamespacedIdentifier ("f"));

    auto run = std::async (std::launch::async, [&] { return f.call<int> (7); });
    CHECK (run.wait_for (std::chrono::milliseconds (50)) == std::future_status::timeout);
    scope.breakpointHandler.abort();
    CHECK (run.wait_for (std::chrono::seconds (5)) == std::future_status::ready);
}
