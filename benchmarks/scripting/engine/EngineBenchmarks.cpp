// The same small programs in this engine, in Duktape and in JUCE's own interpreter. The time is that of one loop iteration.

#include <benchmark/benchmark.h>
#include <duktape.h>
#include "benchmarks/support/Limits.h"
#include "scripting/engine/OrvaJavascriptEngine.h"

using namespace orva;

namespace
{
// A program must define run under this very name: Duktape and JUCE look it up, and runOrva appends
// a line that refers to it.
struct Program
{
    const char* name;
    const char* code;       // defines run (n)
};

// toRealtimeStyle replaces "function" and "var " as plain text, so neither may occur inside a name
// or a string here.
constexpr Program programs[] =
{
    { "integers",       "function run (n) { var s = 0; var i; for (i = 0; i < n; i++) { s = s + i * 3; } return s; }" },
    { "floats",         "function run (n) { var s = 0.5; var i; for (i = 0; i < n; i++) { s = s * 0.5 + i * 0.25; } return s; }" },
    { "conditions",     "function run (n) { var s = 0; var i; for (i = 0; i < n; i++) { if (i > 100 && s < 1000) { s += 2; } else { s -= 1; } } return s; }" },
    { "arrays",         "function run (n) { var a = [1, 2, 3, 4, 5, 6, 7, 8]; var s = 0; var i; for (i = 0; i < n; i++) { a[i & 7] = i; s += a[3]; } return s; }" },
    { "objects",        "function run (n) { var o = {x: 1, y: 2, z: 3}; var s = 0; var i; for (i = 0; i < n; i++) { o.x = i; s += o.x + o.z; } return s; }" },
    { "function calls", "function add (a, b) { return a + b; } function run (n) { var s = 0; var i; for (i = 0; i < n; i++) { s = add (s, i); } return s; }" },
    { "native calls",   "function run (n) { var s = 0; var i; for (i = 0; i < n; i++) { s = Native.add (s, 1); } return s; }" }
};

// One call of run loops this often, and KeepRunningBatch counts as many iterations per call, so
// the reported time is that of a single turn of the script's loop.
constexpr int numIterations = 10000;

//==============================================================================
struct BenchmarkEnvironment : public ScriptEnvironment
{
    script::Lane getCurrentLane() const override                    { return script::Lane::audio; }
    std::optional<juce::String> getEmbeddedScript (const juce::String&) const override  { return {}; }
    void report (const juce::String& text) const override          { std::cerr << text << std::endl; }
};

// Offers the same Native.add that runDuktape and runJuce register in their engines' own ways, so
// "native calls" needs no variant for each engine.
class NativeApi : public ApiClass
{
public:
    NativeApi() : ApiClass (0)                          { addFunction ("add", api<&NativeApi::add>); }
    juce::Identifier getObjectName() const override     { return "Native"; }

private:
    double add (double a, double b) const noexcept      { return a + b; }
};

void runOrva (benchmark::State& state, const juce::String& code)
{
    OrvaJavascriptEngine engine (nullptr, std::make_shared<BenchmarkEnvironment>());
    engine.registerApiClass (new NativeApi());

    // The variable main makes run available as a value of the root object, whether it is an inline
    // function or not. This line is added after toRealtimeStyle has done its work, so its "var"
    // stays.
    const auto result = engine.execute (code + " var main = run;", true, "onInit");
    const auto function = engine.getRootObject().getValue ("main");
    // The call arguments only point to this array, so it has to outlive the loop.
    const juce::var arguments[] = { numIterations };

    if (result.failed())
        return state.SkipWithError (result.getErrorMessage().toRawUTF8());

    while (state.KeepRunningBatch (numIterations))
        benchmark::DoNotOptimize (engine.callExternalFunction (function, { {}, arguments, 1 }));
}

/** As scripts for notes are written: inline functions and local variables. */
juce::String toRealtimeStyle (const char* code)
{
    // "function run (n) { var s = 0;" becomes "inline function run (n) { local s = 0;". The space
    // after "var" is part of the match, so it has to be in the program's text.
    return juce::String (code).replace ("function", "inline function").replace ("var ", "local ");
}

//==============================================================================
void runDuktape (benchmark::State& state, const char* code)
{
    auto* context = duk_create_heap_default();

    // Without captures, the lambda converts to the C function pointer that Duktape wants. The
    // returned 1 says that the value on top of the stack is the result.
    const auto add = [] (duk_context* c) -> duk_ret_t
    {
        duk_push_number (c, duk_get_number (c, 0) + duk_get_number (c, 1));
        return 1;
    };

    // Native is built on Duktape's stack: the object, then the function above it. Storing "add" at
    // index -2 takes the function off, and storing the global takes the object off, so the stack
    // is empty again.
    duk_push_object (context);
    duk_push_c_function (context, add, 2);
    duk_put_prop_string (context, -2, "add");
    duk_put_global_string (context, "Native");
    duk_eval_string_noresult (context, code);
    // run stays on the stack during the whole loop. Each turn pushes a copy of it and the
    // argument, which duk_call replaces with the result, and duk_pop removes that. Without the
    // copy, the first call would use up the function; without the pop, the stack would grow with
    // each turn.
    duk_get_global_string (context, "run");

    while (state.KeepRunningBatch (numIterations))
    {
        duk_dup (context, -1);
        duk_push_int (context, numIterations);
        duk_call (context, 1);
        duk_pop (context);
    }

    duk_destroy_heap (context);
}

void runJuce (benchmark::State& state, const char* code)
{
    juce::JavascriptEngine engine;
    // JUCE's interpreter breaks off a script that exceeds this time, which would spoil the
    // measurement of a slow program.
    engine.maximumExecutionTime = juce::RelativeTime::seconds (60);

    juce::DynamicObject::Ptr native (new juce::DynamicObject());
    native->setMethod ("add", [] (const juce::var::NativeFunctionArgs& args) -> juce::var
    {
        return static_cast<double> (args.arguments[0]) + static_cast<double> (args.arguments[1]);
    });

    engine.registerNativeObject ("Native", native.get());
    engine.execute (code);
    const juce::var arguments[] = { numIterations };

    while (state.KeepRunningBatch (numIterations))
        benchmark::DoNotOptimize (engine.callFunction ("run", { {}, arguments, 1 }));
}

//==============================================================================
struct Names
{
    // The kind becomes part of the benchmark's name; the other three are joined into the script,
    // with each repeated for every number.
    const char* kind;
    const char *before, *each, *after;      // "$" is a number
};

// Two "locals" give "inline function f() {local a0 = 0;local a1 = 1;} f();". The call at the end
// makes the declarations run.
constexpr Names names[] =
{
    { "constants",  "", "const var a$ = $;", "" },
    { "variables",  "", "var a$ = $;", "" },
    { "functions",  "", "inline function a$() { return $; }", "" },
    { "locals",     "inline function f() {", "local a$ = $;", "} f();" },
    { "properties", "var o = {};", "o.a$ = $;", "" }
};

/** A script that declares many names. */
void declareNames (benchmark::State& state, const Names& kind)
{
    // The text is put together once, before the timed loop.
    juce::String code (kind.before);

    for (int i = 0; i < state.range (0); ++i)
        code << juce::String (kind.each).replace ("$", juce::String (i));

    code << kind.after;

    for (auto _ : state)
    {
        // Each iteration takes a new engine, as the last one already knows the names. Making and
        // deleting it is therefore part of the time.
        OrvaJavascriptEngine engine (nullptr, std::make_shared<BenchmarkEnvironment>());

        if (const auto result = engine.execute (code, true, "onInit"); result.failed())
            return state.SkipWithError (result.getErrorMessage().toRawUTF8());
    }
}

// Runs while static objects are initialised, so the benchmarks are registered before main. The
// functions keep references to entries of programs and names, which works because both arrays last
// as long as the process.
const bool registered = []
{
    for (auto& program : programs)
    {
        const auto add = [&program] (const char* engine, auto run)
        {
            benchmark::RegisterBenchmark ((juce::String (program.name) + " / " + engine).toRawUTF8(), run);
        };

        add ("inline functions", [&program] (benchmark::State& state)   { runOrva (state, toRealtimeStyle (program.code)); });
        add ("functions",        [&program] (benchmark::State& state)   { runOrva (state, program.code); });
        add ("Duktape",          [&program] (benchmark::State& state)   { runDuktape (state, program.code); });
        add ("JUCE",             [&program] (benchmark::State& state)   { runJuce (state, program.code); });

        const juce::String name (program.name);
        // Only plain functions are held against Duktape; the inline functions and JUCE's
        // interpreter are measured for information.
        bench::Comparison { (name + " / functions").toStdString(), (name + " / Duktape").toStdString(), 1.0 };
    }

    for (auto& kind : names)
    {
        const auto name = "declare " + std::string (kind.kind);
        // The library appends the argument to the name, which gives "declare locals/1000" and so
        // the names that the comparison below uses.
        benchmark::RegisterBenchmark (name.c_str(), [&kind] (benchmark::State& state) { declareNames (state, kind); })->Arg (1000)->Arg (10000)->Unit (benchmark::kMillisecond);

        // Ten times as many, and room for what the processor's caches hold of the few
        bench::Comparison { name + "/10000", name + "/1000", 20.0 };
    }

    return true;
}();
} // namespace
