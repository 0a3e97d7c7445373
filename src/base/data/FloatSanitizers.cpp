#include "base/data/FloatSanitizers.h"

namespace orva
{

namespace
{
struct SanitizerCase
{
    const char* name;
    uint32_t bits;
    float expected;
};

constexpr SanitizerCase sanitizerCases[] {
    { "Infinity", 0x7f800000, 0.0f },
    { "Denormal", 0x00066666, 0.0f },
    { "Negative Denormal", 0x80092492, 0.0f },
    { "NaN", 0x7fc00000, 0.0f },
    { "Normal Number", 0x41c00000, 24.0f },
    { "Small Number", 0x3baa64c3, 0.0052f },
};
} // namespace

void FloatSanitizers::Test::runTest()
{
    beginTest ("Testing array method");

    float values[std::size (sanitizerCases)];
    std::transform (std::begin (sanitizerCases), std::end (sanitizerCases), values, [] (auto& c) { return std::bit_cast<float> (c.bits); });
    sanitizeValues (values, (int) std::size (sanitizerCases));

    for (size_t i = 0; i < std::size (sanitizerCases); ++i)
        expectEquals (values[i], sanitizerCases[i].expected, sanitizerCases[i].name);

    beginTest ("Testing single method");

    for (auto& c : sanitizerCases)
        expectEquals (sanitizeValue (std::bit_cast<float> (c.bits)), c.expected, "Single " + juce::String (c.name));
}

} // namespace orva
