#include <cmath>
#include <cstring>
#include "tests/snex/both/Types.h"
#include "tests/snex/support/Programs.h"
#include "tests/support/TestHome.h"

namespace cplusplus
{

#pragma clang fp contract(off)
#include "tests/snex/both/Program.h"

} // namespace cplusplus

using snex::jit::TypedValue;

TEST_CASE ("Signal language: the same text gives the same bits as C++")
{
    const auto code = orva::test::testFile ("snex/both/Program.h").loadFileAsString();

    const auto compare = [] (float a, float b)
    {
        REQUIRE ((std::memcmp (&a, &b, sizeof (a)) == 0 || (std::isnan (a) && std::isnan (b))));
    };

    // Not BinaryOpOptimisation: it multiplies by the reciprocal of a constant, whose last bit may differ.
    snex::test::Program program (code, { "ConstantFolding", "DeadCodeElimination", "Inlining" });
    REQUIRE (program.getError() == "");
    juce::Random random (1);

    for (int i = 0; i < 20000; ++i)
    {
        const auto x = (random.nextFloat() - 0.3f) * 3.0f;
        const auto n = random.nextInt (1000) + 1;

        compare (program.call ("numbers", { TypedValue (x) }).toFloat(), cplusplus::numbers (x));
        compare (program.call ("loops", { TypedValue (x) }).toFloat(), cplusplus::loops (x));
        REQUIRE (program.call ("whole", { TypedValue (n) }).toInt() == cplusplus::whole (n));
    }
}
