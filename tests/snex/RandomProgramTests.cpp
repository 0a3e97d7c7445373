#include "tests/snex/support/ProgramGenerator.h"
#include "tests/support/player/RunLength.h"
#include "tests/snex/support/Programs.h"

using namespace snex::test;
using snex::jit::TypedValue;

/** The values of all members, as far as a program can tell them apart. */
static juce::String describe (const char* data, size_t size)
{
    juce::String text;

    for (size_t i = 0; i + 4 <= size; i += 4)
    {
        const auto value = *(const juce::uint32*) (data + i);
        text << ((value & 0x7fffffff) > 0x7f800000 ? juce::String ("nan") : juce::String::toHexString ((int) value)) << " ";
    }

    return text;
}

static void compare (juce::int64 seed)
{
    const auto code = ProgramGenerator (seed).create();
    juce::StringArray results;

    for (const auto& passes : getPassSets())
    {
        INFO ("seed ", seed, "\n", code, "\nwith ", passes.joinIntoString (", "));
        Program program (code, passes);
        REQUIRE (program.getError() == "");

        const auto& members = program.functionClass->getData().getMembers();
        const auto size = members.getLast()->position + members.getLast()->getType().getSize();
        juce::String result;

        for (const auto argument : { 0, 3, -7, 1000000 })
        {
            const auto value = program.call ("f", { TypedValue (argument) }).toString();
            const auto data = describe (program.functionClass->getData().getData(), size);

            REQUIRE (value == program.walk ("f", { TypedValue (argument) }).toString());
            REQUIRE (data == describe (program.walker->getData(), size));
            result << value << " " << data;
        }

        results.add (result);
        REQUIRE (results[0] == result);
    }
}

TEST_CASE ("Signal language: random programs do the same in machine code, in the tree walker and with all optimisations")
{
    const auto end = juce::Time::getMillisecondCounterHiRes() + orva::test::randomTestSeconds() * 1000.0;

    for (auto seed = orva::test::randomTestSeed(); juce::Time::getMillisecondCounterHiRes() < end; ++seed)
        compare (seed);
}
