#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** Keeps values that are no normal numbers out of signals and displays: denormals, infinities, not-a-number and -0
    become +0, all others stay as they are. */
struct FloatSanitizers
{
    static float sanitizeValue (float value) noexcept
    {
        const auto exponent = std::bit_cast<uint32_t> (value) & exponentBits;
        return exponent == 0 || exponent == exponentBits ? 0.0f : value;
    }

    static void sanitizeValues (float* values, int numValues) noexcept
    {
        for (int i = 0; i < numValues; ++i)
            values[i] = sanitizeValue (values[i]);
    }

    /** False when any of them is infinite or not-a-number. For whole blocks on the audio thread: takes nanoseconds. */
    static bool areFinite (const float* values, int numValues) noexcept
    {
        uint32_t numOthers = 0;

        for (int i = 0; i < numValues; ++i)
            numOthers += (std::bit_cast<uint32_t> (values[i]) & exponentBits) == exponentBits ? 1u : 0u;

        return numOthers == 0;
    }

    /** JUCE's unit-test runner finds it while an instance exists. */
    class Test : public juce::UnitTest
    {
    public:
        Test() : juce::UnitTest ("Testing float sanitizer") {}
        void runTest() override;
    };

private:
    static constexpr uint32_t exponentBits = 0x7f800000;
};

} // namespace orva
