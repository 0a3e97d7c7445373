#include <doctest/doctest.h>
#include <juce_core/juce_core.h>

TEST_CASE ("Signal language: a shared library compiles and runs a program")
{
    juce::DynamicLibrary library (SNEX_IN_LIBRARY);
    auto* const run = (double (*) (const char*, double)) library.getFunction ("runExpression");

    REQUIRE ((run != nullptr));
    CHECK (run ("input * 2.0", 3.0) == 6.0);
}
