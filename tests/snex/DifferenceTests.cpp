/*
 * Checks the warnings that the compiler gives where C++ would read a program in another way, and
 * the replacements that come with them. findDifferences compiles a text and collects its warnings,
 * and follow puts their replacements into that text. Two of the cases compile the result once
 * more, because one round of following must leave nothing to warn about. The last case also runs
 * the mended programs against native functions, so that the advice is tested by its results and
 * not just by its wording.
 */
#include <cfenv>
#include "snex/runtime/CppText.h"
#include "tests/snex/both/RandomPrograms.h"
#include "tests/snex/support/PlainProgramGenerator.h"
#include "tests/snex/support/ProgramGenerator.h"
#include "tests/snex/support/Programs.h"
#include "tests/support/TestHome.h"

using namespace snex::jit;

// findDifferences and the last case use the same list, so a program runs with the passes under
// which its warnings were found.
static const juce::StringArray allPasses { "ConstantFolding", "DeadCodeElimination", "Inlining", "BinaryOpOptimisation" };

/** With the compiler's error, if there is one. */
static std::vector<CompilerWarning> findDifferences (const juce::String& code, juce::String& error)
{
    // Each call has a scope of its own, so nothing that an earlier text defined is known to the
    // next one.
    GlobalScope scope;

    for (const auto& pass : allPasses)
        scope.addOptimizationPass (pass);

    Compiler compiler (scope);
    std::vector<CompilerWarning> differences;
    // The returned function class is dropped, since only the warnings and the error matter here.
    // The error can be read only after this call, and is empty if the code compiled.
    compiler.compileToFunctionClass (code, differences);
    error = compiler.getCompileResult().getErrorMessage();
    return differences;
}

/** The program as it is when all that was told is followed. */
static juce::String follow (const juce::String& code, std::vector<CompilerWarning> differences)
{
    auto text = code;
    // Replacing goes from the end of the text to its start, because a replacement may be longer
    // than what it replaces. If x * 2 became x * 2.0f first, the start of each later warning would
    // be three characters off. Sorting changes only the copy in here, not the caller's vector.
    std::sort (differences.begin(), differences.end(), [] (auto& a, auto& b) { return a.text.getStart() > b.text.getStart(); });

    // A warning without a piece of text has nothing that could be replaced, and is passed over.
    for (const auto& difference : differences)
        if (! difference.text.isEmpty())
            text = text.replaceSection (difference.text.getStart(), difference.text.getLength(), difference.replacement);

    return text;
}

TEST_CASE ("Signal language: where C++ would compute something else, the compiler says what to write")
{
    // Each pair holds the body of f and the same body after the warning is followed; an empty
    // second text means that no warning may come. For i = 5 and j = 2, i - j - 1 is 5 - (2 - 1) =
    // 4 in this language but 2 in C++, so the brackets must be written. In i - j + 3 both read (i
    // - j) + 3, so there is nothing to tell.
    static const std::vector<std::pair<juce::String, juce::String>> examples
    {
        // Equal operators group from the right.
        { "return i - j - 1;",                          "return (i - j) - 1;" },
        { "return x / y * 2.0f;",                       "return (x / y) * 2.0f;" },
        { "return i * j / 3;",                          "return (i * j) / 3;" },
        { "return i > 1 && j > 1 || x > y;",            "return (i > 1 && j > 1) || x > y;" },
        { "return i > 1 || j > 1 && x > y || x > 3;",   "return i > 1 || (j > 1 && x > y) || x > 3;" },
        { "return !on && x > y;",                       "return (!on) && x > y;" },

        // One side decides the type.
        { "return x * 2;",                              "return x * 2.0f;" },
        { "return x * i * (y - 1);",                    "return x * (float)i * (y - 1.0f);" },
        { "return d * 0.3f;",                           "return d * 0.3;" },
        { "return Math.sin ((d * 0.3f) * 2.0f);",       "return Math.sin ((d * 0.3) * 2.0);" },
        { "float f = x; return d * f;",                 "float f = x; return d * (double)f;" },
        { "return i < 2.5;",                            "return (double)i < 2.5;" },
        { "return x > y ? x : 1;",                      "return x > y ? x : 1.0f;" },
        { "return x * (1 / 2.0f);",                     "return x * (1.0f / 2.0f);" },
        { "i -= x - y; return i;",                      "i = i - (x - y); return i;" },
        { "return Math.max (x * 2, x * 3) * 2;",        "return Math.max (x * 2.0f, x * 3.0f) * 2.0f;" },
        { "return (double)(Math.max (i, x * i));",      "return (double)(Math.max ((float)i, x * (float)i));" },
        { "return d * (3.0f / 2.0);",                   "return d * (3.0 / 2.0);" },
        { "return half (x * 2);",                       "return half ((int)(x * 2.0f));" },

        // One bit of a number counts.
        { "return i && x > y;",                         "return i != 0 && x > y;" },
        { "return !i;",                                 "return i == 0;" },
        { "return i + 1 && x > y;",                     "return i + 1 != 0 && x > y;" },

        // Only rounding differs, or nothing at all.
        { "return x + y + x - d;",                      "" },
        { "return x * y * x / 2.0f;",                   "" },
        { "x = (d * 0.3f + y) * y; return x;",          "" },
        { "return half ((int)(d * 0.3f));",             "" },
        { "return i - j + 3;",                          "" },
        { "return 2 * x + i * y;",                        "" },
        { "x *= 0.999; x += 1; return x > 0.1;",        "" },
        { "return x > 3 || on && x > y;",               "" },
        { "return ((x > 3) || (x < y)) ? x : (y);",     "" },
        { "return i / j;",                              "" },
        { "inline float z = 1; return z;",              "" },
    };

    for (const auto& [body, expected] : examples)
    {
        INFO (body);
        // These definitions serve the bodies: on is an int used as a condition, half has an int
        // parameter that forces a conversion, and f has arguments of three types. They must give
        // no warning themselves, or the counts below would be wrong.
        const juce::String start ("int on = 1; int half (int v) { return v / 2; } double f (int i, int j, float x, float y, double d)\n{ ");
        juce::String error;
        const auto differences = findDifferences (start + body + " }", error);
        const auto better = follow (start + body + " }", differences);
        // The whole text is compared, so a replacement that reaches into the code around the body
        // fails too.
        CHECK (better == start + (expected.isEmpty() ? body : expected) + " }");
        // One warning covers the whole expression, even if several places in it change: x * i * (y
        // - 1) gets both a cast and 1.0f from a single replacement.
        CHECK (differences.size() == (expected.isEmpty() ? 0 : 1));
        // This call sets error anew, so the check after it is about the mended text: it must
        // compile, and without another warning.
        CHECK (findDifferences (better, error).empty());
        CHECK (error == "");
    }
}

TEST_CASE ("Signal language: words that are skipped, and elements that C++ would change in another way, are told")
{
    // Each pair holds a program and the text of its warnings, joined without a break; an empty
    // text means none. In the example with g (2, i) + g (1, i), only the call with 2 is told: of
    // constants only 1 counts as true here, so C++ would decide otherwise for 2 but not for 1. A
    // span element set before a break is told because the new value is lost here, while one set
    // before continue is kept.
    static const std::vector<std::pair<juce::String, juce::String>> examples
    {
        { "\nunsigned int seed = 1;",                   "Line 2: unsigned is skipped, and this is int: leave it out" },
        { "int f (float x) { return (short int)x; }",   "Line 1: short is skipped, and this is int: leave it out" },
        { "constexpr int seed = 1;",                    "" },
        { "int f (int i) { return i;\n",                "Line 2: the last } is missing" },
        { "float z = 0.0f;\nfloat z = 1.0f;\nspan<int, 2> z = { 1 };", "Line 2: z is already definedLine 3: z is already defined" },
        { "int f (int i) { return i; }\nint f (int j) { return 1; }\nint f (float x) { return 1; }", "Line 2: f is already defined, and this one is never called" },

        { "int g (int n, int i)\n{ if (n) { return i; } return 0; }\nint f (int i)\n{ return g (2, i) + g (1, i); }",
          "Line 2: this condition is always 2, and of constants only 1 is true: compare it, as in n != 0" },
        { "int g (int n, int i) { return n != 0 ? i : 0; } int f (int i) { return g (2, i); }", "" },

        // A function that stands in the place of a call has its own lines.
        { "span<int, 2> d; int g (int i)\n{ for (auto s : d) { s = i; } return i; }\nint f (int i)\n{ return g (i); }",
          "Line 2: in C++, s would be a copy, and the elements stay as they are: write auto& s, or change another variable" },
        { "void f (block b) { for (auto s : b) { s = 1.0f; } }", "Line 1: in C++, s would be a copy, and the elements stay as they are: write auto& s, or change another variable" },
        { "void f (block b) { for (auto& s : b) { s = 1.0f; if (s > 2.0f) {\nbreak; } } }", "Line 2: C++ would keep the new s, which is lost here: leave the loop before it changes, or in the next turn" },
        { "void f (block b) { for (auto& s : b) { if (s > 2.0f) { break; } if (s > 1.0f) { s = 0.0f; continue; } else { return; } } }", "" },
        { "float g (float& x) { x = 2.0f; return x; } void f (block b) { for (auto& s : b) { s = g (s); } }", "" },
        { "float f (float x) { return Math.sin (x * 2); }", "Line 1: write x * 2.0f to get what C++ makes of x * 2" },

        { "void set (int& v) { v = 2; } int f (int x) { int isOn = 1; set (isOn); return !isOn; }", "Line 1: write isOn == 0 to get what C++ makes of !isOn" },

        // The function needs the type that C++ would give its argument, be it only more precise.
        { "double g (double a) { return a; } int f (float x) { return g (x * 2.0f / 1.5) > x; }", "Line 1: write (x * 2.0f) / 1.5 to get what C++ makes of x * 2.0f / 1.5" },

        // After an error, nobody knows yet what later calls take.
        { "double g (double a, int b) { return a; } double f (float x, int i) { x = Math.sin (x * 2); return g (0.5 - x, i); }",
          "Line 1: write x * 2.0f to get what C++ makes of x * 2" },
    };

    for (const auto& [code, expected] : examples)
    {
        // error is there only because findDifferences needs it; the examples compare nothing but
        // the warnings.
        juce::String error, told;

        for (const auto& difference : findDifferences (code, error))
            told << difference.toString();

        CHECK (told == expected);
    }
}

TEST_CASE ("Signal language: programs that are written with brackets have no warnings")
{
    juce::String error, told;

    // error is checked before the loop over the seeds, which overwrites it with each program.
    for (const auto& difference : findDifferences (orva::test::testFile ("../benchmarks/snex/both/Programs.h").loadFileAsString(), error))
        told << difference.toString() << "\n";

    CHECK (told == "");
    CHECK (error == "");

    // Random programs leave a loop right after they have changed its element, where C++ keeps the new value.
    for (int seed = 1; seed <= 150; ++seed)
        for (const auto& difference : findDifferences (snex::test::ProgramGenerator (seed).create(), error))
            CHECK_MESSAGE (difference.message.startsWith ("C++ would keep the new "), seed, " ", difference.toString());
}

TEST_CASE ("Signal language: who follows all warnings gets what C++ makes of the plain text")
{
    // Counts the comparisons that took place, as whole programs and single arguments can be left
    // out below.
    int numCompared = 0;

    // The seed ties the two sides together: f fits only as long as PlainProgramGenerator makes the
    // same program from that seed.
    for (const auto& [seed, f] : plainPrograms)
    {
        const auto code = snex::test::PlainProgramGenerator (seed).create();
        juce::String error;
        const auto better = follow (code, findDifferences (code, error));
        INFO ("seed ", seed, "\n", code, "\n", better);

        // A program that is refused for this has no result to compare. Any other error that
        // remains after the warnings are followed ends the test at the REQUIRE below, since the
        // second compilation sets error again.
        if (error.contains ("Division by zero"))
            continue;

        CHECK (findDifferences (better, error).empty());
        REQUIRE (error == "");
        // Compiled once and then called with one argument after the other, so whatever the program
        // keeps between calls stays, as it does behind f.
        const snex::test::Program program (better, allPasses);

        for (const auto argument : { 0, 1, 3, -5, 8 })
        {
            // The flag stays set until somebody clears it, so it is cleared right before f.
            // Otherwise an invalid operation from earlier work would count against this argument.
            std::feclearexcept (FE_INVALID);
            // f runs before the compiled program, so the test of the flag sees nothing but f.
            // After a break no further argument is compared, and so f and the program have been
            // called equally often at each comparison.
            const auto expected = f (argument);

            // C++ promises nothing about what is no number, or too large for one.
            if (std::fetestexcept (FE_INVALID) != 0)
                break;

            const auto actual = program.call ("f", { TypedValue (argument) }).toDouble();
            // Equal infinities pass through ==; Approx alone would refuse them, because their
            // difference is not a number. Approx then allows for results that differ by rounding.
            CHECK ((actual == expected || actual == doctest::Approx (expected)));
            ++numCompared;
        }
    }

    // Without this the case would also pass if nearly everything were left out. Of the five
    // arguments, more than one per program must be compared on average.
    CHECK (numCompared > (int) plainPrograms.size());
}
