/*
 * Compiles a sample program with snex, compares the C++ text that the compiler writes for it with
 * a stored header, and then runs both on the same random arguments. That header is also included
 * here as native functions in the namespace exported, so it serves both as the expected text and
 * as the reference for the results. The compiled program and the native one each have a count of
 * their own that change updates, so both must be called equally often and in the same order.
 */
#include <climits>
#include "tests/snex/support/Programs.h"
#include "tests/support/TestHome.h"

/** Expressions that C++ reads otherwise. */
static const auto program = R"(int count = 0;

int groups (int a) { return a - 2 - 2 /* of them */ + a / 4 * 2 - a % 7 * 3; }
float sums (float x) { return x - 0.1f - x * 0.3f * x + 0.7f + x; }
float same (float x) { return (x - 0.1f) * 2.0f + x / 3.0f; }

int logic (int a)
{
    if (a > 2 && a < 9 || a == 20)
    {
        return 1;
    }

    return !a == 3 && a != 5;
}

float types (float x) { return x * 2 + 0.5f; }
double less (double x) { return (x - 0.1) * 0.3f - 1; }
int compare (int a) { return a < 4.5; }
float choose (float x) { return x > 0.0f ? x * 2.5f : 2; }
float rest (float x) { return x * 10.0f % 3.0f; }

static const float Half = 2.0f - 3 / 2.0f;
float constants (float x) { return x * Half + 7 / 2.0f - x * (0.1f * 2) - (-3 / 2.0f) + 7.5f % 2.0f; }

int change (float x)
{
    count += x * 10.0f;
    count -= groups (count - 1 - 1);
    count /= (int)x;
    return count + 1000 % ((int)x - 1);
}
)";

namespace exported
{
#pragma clang diagnostic push
#pragma clang diagnostic ignored "-Wconversion"
#pragma clang fp contract(off)
#include "tests/snex/both/Exported.h"
#pragma clang diagnostic pop
} // namespace exported

using snex::jit::TypedValue;

TEST_CASE ("Signal language: as C++ it computes the same")
{
    snex::test::Program own (program, { "ConstantFolding" });
    REQUIRE (own.getError() == "");
    CHECK (snex::jit::Compiler (own.scope).writeAsCpp (program) == orva::test::testFile ("snex/both/Exported.h").loadFileAsString());
    // Code with an error gives an empty text, not the part before the error.
    CHECK (snex::jit::Compiler (own.scope).writeAsCpp ("int f (int a) { return a - ; }") == "");

    // The fixed seed gives the same arguments on each run, so a failure can be repeated.
    juce::Random random (1);

    // Both results are compared as the text of a TypedValue, which shows the type too: 2 is "2" as
    // an int and "2.f" as a float.
    const auto compare = [&] (const char* name, auto function, auto argument)
    {
        INFO (name, " ", argument);
        const auto expected = TypedValue (function (argument));
        CHECK (own.call (name, { TypedValue (argument) }).toString() == expected.toString());
    };

    for (int i = 0; i < 1000; ++i)
    {
        // x runs from -0.9 to just below 2.1, so choose takes both of its branches; n below, from
        // 0 to 29, reaches both the range and the 20 in logic.
        const auto x = (random.nextFloat() - 0.3f) * 3.0f;
        const auto n = random.nextInt (30);

        compare ("groups", exported::groups, n);
        compare ("logic", exported::logic, n);
        compare ("compare", exported::compare, n);
        compare ("sums", exported::sums, x);
        compare ("same", exported::same, x);
        compare ("types", exported::types, x);
        // less takes a double, and the TypedValue gets its type from this argument.
        compare ("less", exported::less, static_cast<double> (x));
        compare ("choose", exported::choose, x);
        compare ("rest", exported::rest, x);
        compare ("constants", exported::constants, x);
        compare ("change", exported::change, x);
    }
}
