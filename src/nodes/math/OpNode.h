/*
 * Turns small arithmetic structs into nodes: OpNode takes an operation as a template parameter and
 * runs its apply on the samples in place. The value comes from the parameter, is kept in values
 * and is read once per process call, so one block is done with one value. An operation may also
 * offer applyToBlock, which replaces the loop unless the node runs in frames.
 */
#pragma once

#include "nodes/algorithm/OrvaDspBase.h"

namespace scriptnode::math
{

/** The operations that nodes do with a sample and their value. The names are those of the nodes. */
namespace Operations
{
    struct mul     { static constexpr float initial = 1.0f; static float apply (float s, float v) noexcept { return s * v; } };
    struct add     { static constexpr float initial = 0.0f; static float apply (float s, float v) noexcept { return s + v; } };
    struct sub     { static constexpr float initial = 0.0f; static float apply (float s, float v) noexcept { return s - v; } };
    // The value scales what goes into the curve, so 0 gives silence and greater values bend more.
    struct tanh    { static constexpr float initial = 1.0f; static float apply (float s, float v) noexcept { return std::tanh (s * v); } };
    // Expects a value of 0 or more: with 0.5, a sample of 0.8 becomes 0.5 and -0.7 becomes -0.5.
    struct clip    { static constexpr float initial = 1.0f; static float apply (float s, float v) noexcept { return s < -v ? -v : v < s ? v : s; } };
    struct pow     { static constexpr float initial = 1.0f; static float apply (float s, float v) noexcept { return std::pow (s, v); } };

    /** Dividing a block by 0 or less gives silence. Single samples are always divided. */
    struct div
    {
        static constexpr float initial = 1.0f;
        static float apply (float s, float v) noexcept           { return s / v; }
        // One division serves the whole block: a value of 4 multiplies by 0.25.
        static void applyToBlock (ProcessData& block, float v)   { block.multiply (v > 0.0f ? 1.0f / v : 0.0f); }
    };

    // These have the parameter "Value" like all others, but it changes nothing.
    struct sin     { static constexpr float initial = 2.0f; static float apply (float s, float) noexcept { return std::sin (s); } };
    struct pi      { static constexpr float initial = 2.0f; static float apply (float s, float) noexcept { return s * juce::MathConstants<float>::pi; } };
    // Moves -1 to 1 into 0 to 1: -1 becomes 0, and 0 becomes 0.5.
    struct sig2mod { static constexpr float initial = 0.0f; static float apply (float s, float) noexcept { return s * 0.5f + 0.5f; } };
    struct abs     { static constexpr float initial = 0.0f; static float apply (float s, float) noexcept { return std::abs (s); } };
    struct clear   { static constexpr float initial = 0.0f; static float apply (float, float) noexcept { return 0.0f; } };
    struct square  { static constexpr float initial = 1.0f; static float apply (float s, float) noexcept { return s * s; } };
    struct sqrt    { static constexpr float initial = 1.0f; static float apply (float s, float) noexcept { return std::sqrt (s); } };
}

/** Does one thing with each sample of each channel. */
template <typename Operation, int NV>
class OpNode : public OrvaDspBase
{
public:
    static constexpr bool hasState = false;
    static constexpr bool glidesWhenTurned = true;
    static constexpr bool isPolyphonic = NV > 1;

    void setValue (double value)                   { values.set (static_cast<float> (value)); }

    void createParameters (ParameterList& list) override
    {
        list.add ({ "Value", { 0.0, 1.0, 0.01 }, Operation::initial, [this] (double v) { setValue (v); } });
    }

    void prepare (const PrepareSpecs& specs)
    {
        values.prepare (specs);
        isInFrames = specs.isInFrames;
    }

    void process (ProcessData& block) noexcept
    {
        const auto value = values.get();

        // The requires test is settled at compile time, so the operations without applyToBlock,
        // which are all but div, go straight to the loop.
        if constexpr (requires { Operation::applyToBlock (block, value); })
            if (! isInFrames)
                return Operation::applyToBlock (block, value);

        for (auto* channel : block.getChannels())
            for (int i = 0; i < block.size; ++i)
                channel[i] = Operation::apply (channel[i], value);
    }

private:
    // Starts at the same number as the parameter, so process has that value even before the
    // parameter is first set.
    VoiceData<float, NV> values { Operation::initial };
    bool isInFrames = false;
};

} // namespace scriptnode::math
