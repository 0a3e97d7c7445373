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

        // The last two members are views, which have addresses in them.
        const auto& members = program.functionClass->getData().getMembers();
        const auto size = members[members.size() - 2]->position;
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

//==============================================================================
/** Changes a program so that it still looks like one. */
static juce::String mutate (juce::String code, const juce::String& other, juce::Random& random)
{
    static const juce::StringArray pieces { "0", "-1", "1", "4", "1048576", "2147483647", "-2147483648", "1e999", "08", "(", ")", "{", "}", "[", "]", "<", ">", ";", ",", ".", "::", "&",
                                            "int", "float", "double", "block", "void", "auto", "const ", "static const ", "span<", "dyn<", "wrap<", "float4", "struct ", "using ",
                                            "namespace ", "return ", "break;", "continue;", "if (", "else ", "for (auto& x : ", "f", "g", "S", "s", "d", "x", "a", "Math.", "Console.",
                                            "toSimd()", "size()", "=", "+=", "++", "--", "!", "&&", "?", ":", "%", "/", "/*", "'" };

    for (int i = 1 + random.nextInt (4); i > 0; --i)
    {
        const auto start = random.nextInt (code.length() + 1), length = random.nextInt (12);

        switch (random.nextInt (4))
        {
            case 0:     code = code.replaceSection (start, length, {}); break;
            case 1:     code = code.replaceSection (start, random.nextInt (3), pieces[random.nextInt (pieces.size())]); break;
            case 2:     code = code.replaceSection (start, 0, code.substring (random.nextInt (code.length() + 1)).substring (0, length * 4)); break;
            case 3:     code = code.replaceSection (start, length, other.substring (random.nextInt (other.length())).substring (0, length * 4)); break;
        }
    }

    return code;
}

/** Without big numbers, a program ends soon. */
static bool canRun (const juce::String& code)
{
    int numDigits = 0;

    for (auto c = code.getCharPointer(); ! c.isEmpty(); ++c)
        if (numDigits = c.isDigit() ? numDigits + 1 : 0; numDigits > 2)
            return false;

    return true;
}

TEST_CASE ("Signal language: broken programs do no harm")
{
    juce::StringArray programs;
    juce::Random random (orva::test::randomTestSeed());

    for (const auto& example : getExamples())
        programs.add (example.code);

    for (int i = 0; i < 50; ++i)
        programs.add (ProgramGenerator (i).create());

    const auto end = juce::Time::getMillisecondCounterHiRes() + orva::test::randomTestSeconds() * 1000.0;
    const juce::File file (juce::SystemStats::getEnvironmentVariable ("ORVA_SAVE_PROGRAM", {}));

    while (juce::Time::getMillisecondCounterHiRes() < end)
    {
        const auto code = mutate (programs[random.nextInt (programs.size())], programs[random.nextInt (programs.size())], random);
        const auto& passSets = getPassSets();

        if (file != juce::File())
            file.replaceWithText (code);

        INFO (code);
        const auto start = juce::Time::getMillisecondCounterHiRes();
        Program program (code, passSets[(size_t) random.nextInt ((int) passSets.size())]);
        std::vector<snex::jit::CompilerWarning> warnings;
        snex::jit::GlobalScope scope;
        snex::jit::Compiler (scope).compileToFunctionClass (code, warnings);
        REQUIRE (juce::Time::getMillisecondCounterHiRes() - start < 5000.0);

        const auto function = program.functionClass->getFunction (snex::jit::NamespacedIdentifier ("f"));

        if (program.getError().isEmpty() && function && function.args.size() == 1 && snex::Types::isNumber (function.args[0].type.typeId) && ! function.args[0].type.isRef && canRun (code))
            for (const auto value : { 0.0, -1.0, 3.0, 1.0e9 })
                program.call ("f", { TypedValue (value).convertedTo (function.args[0].type.typeId) });
    }
}
