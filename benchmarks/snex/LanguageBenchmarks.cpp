/*
 * Times programs of the signal language against the same text compiled as C++, and also times the
 * compiler itself. While the globals are set up, each entry of native::programs gets two
 * benchmarks and a Comparison that limits the ratio of their times; float4 and float4Native are
 * such a pair written out by hand. Both sides go through runWithNoise, which refills the shared
 * samples before each call, so they get the same input and pay for the same copy. In run the
 * program is compiled before the timed loop, so only the benchmark compile counts compilation.
 */
#include "benchmarks/snex/native/Native.h"
#include "benchmarks/support/Limits.h"
#include "snex/runtime/Compiler.h"
#include "snex/runtime/GlobalScope.h"

using namespace orva::bench;
using namespace snex::jit;

namespace
{

constexpr int numSamples = 512;
alignas (16) float samples[numSamples];

/** Calls it with the same noise in the block each time. */
template <typename Function>
void runWithNoise (benchmark::State& state, Function&& function)
{
    // Some state decays from call to call: float4 multiplies a value of 0.5 by 0.9999 each time,
    // which falls below the smallest normal float after about 866,000 calls. Denormal arithmetic
    // would then distort the time.
    const juce::ScopedNoDenormals noDenormals;
    juce::Random random (1);
    std::array<float, numSamples> noise;

    for (auto& s : noise)
        s = random.nextFloat() - 0.5f;

    for (auto _ : state)
    {
        // The programs work in place, so without this copy each call would process the output of
        // the last one.
        std::copy (noise.begin(), noise.end(), samples);
        function();
    }
}

/** Runs a function of a program with a block. */
void run (benchmark::State& state, const juce::String& code, const char* function)
{
    GlobalScope scope;
    Compiler compiler (scope);
    const auto program = compiler.compileToFunctionClass (code);

    // Has to come before the program is used. The error also makes the whole run fail, through
    // LimitReporter::failed.
    if (compiler.getCompileResult().failed())
        return state.SkipWithError (compiler.getCompileResult().getErrorMessage().toRawUTF8());

    const auto f = program->getFunction (NamespacedIdentifier (function));
    TypedValue block (samples, numSamples);
    runWithNoise (state, [&] { f.call (&block); });
}

/** Each program beside the same text in C++ */
const auto programs = []
{
    std::vector<Comparison> comparisons;

    for (const auto& program : native::programs)
    {
        const std::string name (program.name);
        // The lambdas run long after this loop, but program refers to an element of a global
        // array, so the captured reference stays valid.
        benchmark::RegisterBenchmark (name.c_str(), [&] (auto& state) { run (state, juce::File (ORVA_PROGRAMS).loadFileAsString(), program.name); });
        benchmark::RegisterBenchmark ((name + "Native").c_str(), [&] (auto& state) { runWithNoise (state, [&] { program.run (samples, numSamples); }); });
        // The limit is a ratio: if the native one takes 100 ns, the program may take 110 ns, or
        // 130 ns for the saturator.
        comparisons.emplace_back (name, name + "Native", name == "saturator" ? 1.3 : 1.1);
    }

    return comparisons;
}();

// Leaves its block alone and scales a span of its own, which has as many floats as float4Native
// scales in samples.
void float4 (benchmark::State& s)           { run (s, "span<float, 512> d = { 0.5f }; float g = 0.9999f; void f (block b) { for (auto& s : d.toSimd()) { s *= g; } }", "f"); }
void float4Native (benchmark::State& s)     { runWithNoise (s, [factor = 0.9999f] { native::gainOfFour (samples, numSamples, factor); }); }

/** About 120 instructions, with all optimisations. */
void compile (benchmark::State& state)
{
    const juce::String code (R"(
        struct Filter
        {
            float b0 = 0.2f; float b1 = 0.3f; float b2 = 0.2f; float a1 = -0.5f; float a2 = 0.2f; float z1 = 0.0f; float z2 = 0.0f;

            float process (float x)
            {
                float out = (b0 * x) + z1;
                z1 = ((b1 * x) - (a1 * out)) + z2;
                z2 = (b2 * x) - (a2 * out);
                return out;
            }
        };

        Filter left;
        Filter right;
        float gain = 1.0f;

        void setGain (double g) { gain = Math.db2gain ((float)g); }

        void processChannel (block b, int channel)
        {
            for (auto& s : b)
            {
                float x = channel == 0 ? left.process (s) : right.process (s);
                s = x > 1.0f ? 1.0f : x * gain;
            }
        }
    )");

    GlobalScope scope;

    for (const auto* const pass : { "ConstantFolding", "DeadCodeElimination", "Inlining", "BinaryOpOptimisation" })
        scope.addOptimizationPass (pass);

    for (auto _ : state)
    {
        // A new compiler for each pass, so its construction is part of the time. The scope with
        // its passes is shared.
        Compiler compiler (scope);
        benchmark::DoNotOptimize (compiler.compileToFunctionClass (code));
    }

    atMost (state, cpuTime, 2.0e-3);
}

BENCHMARK (float4);
BENCHMARK (float4Native);
BENCHMARK (compile);

// Both names must be those that BENCHMARK registers: a pair without results for both is left out
// of the printed limits.
const Comparison float4s ("float4", "float4Native", 1.25);          // where the program's data lies in the cache is up to luck

} // namespace
