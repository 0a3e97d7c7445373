#include "base/data/FloatSanitizers.h"

namespace orva
{

namespace
{
struct Case
{
    const char* name;
    uint32_t bits;
    float expected;
};

constexpr Case cases[] {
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

    float values[std::size (cases)];
    std::transform (std::begin (cases), std::end (cases), values, [] (auto& c) { return std::bit_cast<float> (c.bits); });
    sanitizeValues (values, (int) std::size (cases));

    for (size_t i = 0; i < std::size (cases); ++i)
        expectEquals (values[i], cases[i].expected, cases[i].name);

    beginTest ("Testing single method");

    for (auto& c : cases)
        expectEquals (sanitizeValue (std::bit_cast<float> (c.bits)), c.expected, "Single " + juce::String (c.name));
}

} // namespace orva
