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

void fillWithNoise()
{
    juce::Random random (1);

    for (auto& s : samples)
        s = random.nextFloat() - 0.5f;
}

/** Runs "void f (block b)" of a program. */
void run (benchmark::State& state, const char* code)
{
    GlobalScope scope;
    Compiler compiler (scope);
    const auto program = compiler.compileToFunctionClass (code);

    if (compiler.getCompileResult().failed())
        return state.SkipWithError (compiler.getCompileResult().getErrorMessage().toRawUTF8());

    const auto f = program->getFunction (NamespacedIdentifier ("f"));
    TypedValue block (samples, numSamples);
    fillWithNoise();

    for (auto _ : state)
        f.call (&block);
}

template <typename Function>
void runNative (benchmark::State& state, Function&& function)
{
    fillWithNoise();

    for (auto _ : state)
        function();
}

float factor = 0.9999f, coefficient = 0.1f, pole = 0.0f;
native::Filter filter;

void gain (benchmark::State& s)             { run (s, "float g = 0.9999f; void f (block b) { for (auto& s : b) { s *= g; } }"); }
void gainNative (benchmark::State& s)       { runNative (s, [] { native::gain (samples, numSamples, factor); }); }
void onePole (benchmark::State& s)          { run (s, "float y = 0.0f; float a = 0.1f; void f (block b) { for (auto& s : b) { y += (s - y) * a; s = y; } }"); }
void onePoleNative (benchmark::State& s)    { runNative (s, [] { native::onePole (samples, numSamples, pole, coefficient); }); }
void float4 (benchmark::State& s)           { run (s, "span<float, 512> d = { 0.5f }; float g = 0.9999f; void f (block b) { for (auto& s : d.toSimd()) { s *= g; } }"); }
void float4Native (benchmark::State& s)     { runNative (s, [] { native::gainOfFour (samples, numSamples, factor); }); }
void biquadNative (benchmark::State& s)     { runNative (s, [] { native::biquad (samples, numSamples, filter); }); }

void biquad (benchmark::State& s)
{
    run (s, "float b0 = 0.2f; float b1 = 0.3f; float b2 = 0.2f; float a1 = -0.5f; float a2 = 0.2f; float z1 = 0.0f; float z2 = 0.0f;"
            "void f (block b) { for (auto& s : b) { float out = (b0 * s) + z1; z1 = ((b1 * s) - (a1 * out)) + z2; z2 = (b2 * s) - (a2 * out); s = out; } }");
}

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
        Compiler compiler (scope);
        benchmark::DoNotOptimize (compiler.compileToFunctionClass (code));
    }

    atMost (state, cpuTime, 2.0e-3);
}

BENCHMARK (gain);
BENCHMARK (gainNative);
BENCHMARK (onePole);
BENCHMARK (onePoleNative);
BENCHMARK (biquad);
BENCHMARK (biquadNative);
BENCHMARK (float4);
BENCHMARK (float4Native);
BENCHMARK (compile);

const Comparison gains ("gain", "gainNative", 1.1), onePoles ("onePole", "onePoleNative", 1.1), biquads ("biquad", "biquadNative", 1.1), float4s ("float4", "float4Native", 1.1);

} // namespace
