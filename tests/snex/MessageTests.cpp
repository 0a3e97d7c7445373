/*
 * Feeds source texts in a small signal language to its compiler and pins the error each one gives,
 * line number included. The first cases are tables of a source and its expected message, handed to
 * checkErrors; rows about a statement go through inFunction, which gives them a function to stand
 * in. The last three cases build large sources and ask a Program for its error, to show that
 * limits on names, types and memory take hold and that a valid program stays cheap. As a row
 * expects one message, a source with several mistakes also fixes which of them is reported first.
 */
#include <malloc.h>
#include "tests/snex/support/Programs.h"

using namespace snex::test;

static juce::String inFunction (const juce::String& code)       { return "int f (int a) { " + code + " }"; }

TEST_SUITE ("Signal language")
{
    TEST_CASE ("Messages about the text")
    {
        // Rows about a limit can go just past it: 1048577 is 1024 * 1024 + 1, and thirteen
        // parameters are one more than twelve. Some hold a second mistake that must not be
        // reported first. The thirteen parameters are all called a, the 7000 statements (56,000
        // characters) are followed by no return, and the 5000 parentheses are not closed, yet the
        // messages are about number, length and depth. So the depth has to be checked on the way
        // down, before a closing parenthesis is looked for.
        checkErrors ({
            { "int x = 1;\n/* ",                            "Line 2: Unterminated '/*' comment" },
            { "int x = 08;",                                "Line 1: Decimal digit in octal constant" },
            { "int x = 1;\n\n#",                            "Line 3: Unexpected character '#' in source" },
            { "#include <cmath>",                           "Line 1: There is no #define and no #include: write static const float gain = 0.5f for a constant" },
            { "int x 1;",                                   "Line 1: Found literal when expecting '='" },
            { "int int = 1;",                               "Line 1: Found 'int' when expecting identifier" },
            { "float gain;",                                "Line 1: gain needs a value: write float gain = 0.0f" },
            { "int x = 2 * 3;",                             "Line 1: Found '*' when expecting ';'" },
            { "namespace a { int x = 1;",                   "Line 1: Found eof when expecting '}'" },
            { "struct S { int a = 1; }",                    "Line 1: Found eof when expecting ';'" },
            { "void f() { } }\nvoid g() { }",               "Line 1: Found 'void' when expecting eof" },
            { "+ 1;",                                       "Line 1: Can't parse statement" },
            { "class C {};",                                "Line 1: There is no class: write struct" },
            { "bool b = 1;",                                "Line 1: There is no bool: write int" },
            { "static x = 1;",                              "Line 1: Expected type" },
            { "static int x = 1;",                          "Line 1: Can't define non-const static variables" },
            { "auto x = 1;",                                "Line 1: Can't use auto here: write the type of x, such as float" },
            { "int f (x) { return 1; }",                    "Line 1: Parsing error: Expected: TypeActual: $identifier" },
            { "namespace a {} int a::f() { return 1; }",    "Line 1: Can't find function" },
            { "using namespace b;",                         "Line 1: Can't find namespace b" },
            { "using T = ;",                                "Line 1: Expected type" },
            { "using float4 = float;",                      "Line 1: float4 is already defined" },
            { "struct S {int a = 1;}; struct S {int a = 1;};", "Line 1: S is already defined" },
            { "int y = 1; static const int x = y;",         "Line 1: Can't assign static constant to a dynamic expression" },
            { "span<, 4> s;",                               "Line 1: Expected type for span element" },
            { "span<float, 0> s;",                          "Line 1: Span size must be at least 1" },
            { "span<float, 1048577> s;",                    "Line 1: Span size can't exceed 1M" },
            { "wrap<1048577> s;",                           "Line 1: Span size can't exceed 1M" },
            { "dyn<> s;",                                   "Line 1: Expected type" },
            { "dyn<span<float, 2>> s;",                     "Line 1: Found '>>' when expecting '>'" },

            { inFunction ("return a < a < a;"),             "Line 1: Found '<' when expecting ';'" },
            { inFunction ("a = a = a;"),                    "Line 1: Found '=' when expecting ';'" },
            { inFunction ("int x;"),                        "Line 1: x needs a value: write int x = 0" },
            { "span<int, 4> s; wrap<4> w; " + inFunction ("if (a) int& r = s[w]; r = 5; return 1;"), "Line 1: r can't be resolved" },
            { inFunction ("if (a) a = 1; else int x = 5; return x;"), "Line 1: x can't be resolved" },
            { inFunction ("int x = x + 1;"),                "Line 1: x can't be resolved" },
            { inFunction ("auto x = 1;"),                   "Line 1: Can't use auto here: write the type of x, such as float" },
            { inFunction ("static int x = 1;"),             "Line 1: There are no static variables in functions: write it above the function, without static" },
            { inFunction ("static const float4 x = 1;"),    "Line 1: Can't define static const complex types" },
            { inFunction ("static const int x = 1;"),       "Line 1: Parsing error" },
            { inFunction ("for (int i = 0; i < 4; i++) {}"), "Line 1: Loops can't count: write for (auto& s : samples), which goes through all elements of a span or a block" },
            { inFunction ("for (x : a) {}"),                "Line 1: Parsing error: Expected: TypeActual: $identifier" },
            { inFunction ("if (a ? a : a) return 1;"),      "Line 1: Found '?' when expecting ')'" },
            { inFunction ("return (float4)a;"),             "Line 1: Can't cast to float4" },
            { inFunction ("return 'a';"),                   "Line 1: Can't use a text as a value" },
            { inFunction ("if (a) { return 1; }"),          "Line 1: Not all paths return a value" },
            { "void f (" + juce::String::repeatedString ("int a, ", 13) + ") {}", "Line 1: A function can't have more than 12 parameters" },
            { inFunction (juce::String::repeatedString ("a += 1; ", 7000)), "Line 1: The function is too long" },
            { "int f() { return 1; } int g() { return 1",   "Line 1: Found eof when expecting ';'" },
            { "int f (int a) { return " + juce::String::repeatedString ("(", 5000) + "a", "Line 1: The code is nested too deeply" },
        });
    }

    TEST_CASE ("Messages name the line of the mistake, not the next one")
    {
        checkErrors ({
            { "float gain = 0;\n\nint n = 1;",              "Line 1: gain is a float: write 0.0f" },
            { "void f (float x)\n{\nfor (auto& s : x)\n{\n}\nx = 1.0f; }", "Line 3: Can't iterate over float" },
            { "int f (int a)\n{\na = 1;\n}\nint n = 1;",     "Line 4: function must return a value" },
            { "int f (int a)\n{\na = 1\n\nreturn a; }",     "Line 3: Found 'return' when expecting ';'" },
        });
    }

    // A name has to be defined before it is used: g isn't found when it follows f, and a struct
    // can't hold itself, not even inside a span, since its size isn't known yet. Parameters and
    // the variables of the function body share one scope, so int a = 1 clashes with the parameter
    // a, and a second b clashes even though its type is another one.
    TEST_CASE ("Messages about names")
    {
        // The row with A and B shows that a nested struct doesn't reach the members of the struct
        // around it: a function of B has no object of type A to take a from. In the last row both
        // p and q are opened inside n, so n::f fits n::p::f as well as n::q::f, and neither may be
        // picked silently.
        checkErrors ({
            { inFunction ("return b;"),                     "Line 1: b can't be resolved" },
            { inFunction ("return Math.TAU;"),              "Line 1: Can't find symbolunresolved TAU" },
            { "struct A { int a = 1; struct B { int b = 1; void g() { a = 1; } }; };", "Line 1: Can't resolve symbol int A::a" },
            { inFunction ("return a.b;"),                   "Line 1: expression must have class type" },
            { "struct S {int a = 1;}; S s; " + inFunction ("return s.b;"),  "Line 1: Can't find symbolunresolved b" },
            { inFunction ("return g (a);") + " int g (int a) { return a; }", "Line 1: Can't find function g" },
            { inFunction ("return f (a);"),                 "Line 1: A function can't call itself" },
            { inFunction ("return Math.nothing (a);"),      "Line 1: Can't find function nothing" },
            { inFunction ("return a.g (a);"),               "Line 1: Can't resolve function call any g()" },
            { inFunction ("int a = 1; return a;"),          "Line 1: f::a is already defined" },
            { inFunction ("int b = 1; float4 b; return a;"), "Line 1: f::b is already defined" },
            { "int f (int a, int a) { return a; }",         "Line 1: f::a is already defined" },
            { "struct S { S s; };",                         "Line 1: Can't use S before it is defined" },
            { "struct S { span<S, 2> s; };",                "Line 1: Can't use span<S, 2> before it is defined" },
            { "namespace n { namespace p { int f() { return 1; } } namespace q { int f() { return 1; } } using namespace p; using namespace q;"
              " int g() { return n::f(); } }",              "Line 1: f is ambiguous" },
        });
    }

    // Numbers aren't converted silently: 0 is refused for a float, and an int argument doesn't fit
    // g (float x). A float is no condition either, while the int a is one, which the rows with if
    // (a) rely on. Rows for toSimd break one rule at a time: span<int, 8> has a length that is a
    // multiple of 4, so only its element type can be refused, and span<float, 6> has the right
    // type but the wrong length.
    TEST_CASE ("Messages about types")
    {
        // The four nested spans hold 2^20 * 2^20 * 2^20 * 4 ints of 4 bytes, which makes 2^64
        // bytes. In a 64-bit size that wraps round to 0, so comparing the finished product with 64
        // MB wouldn't catch it; the limit has to be applied before the multiplication overflows.
        // For indexes, a span of 4 has the elements 0 to 3: s[4] and s[-1] are outside, and
        // wrap<5> is refused because it could reach 4.
        checkErrors ({
            { "float gain = 0;",                            "Line 1: gain is a float: write 0.0f" },
            { "struct S { float a = 0; }; S s;",            "Line 1: a is a float: write 0.0f" },
            { "span<int, 3> s = { 1, 2 };",                 "Line 1: initialiser list size mismatch. Expected: 3, Actual: 2" },
            { "span<float, 2> s = { 1, 2.0f };",            "Line 1: type mismatch at index 0: int" },
            { "wrap<4> s = { 1, 2 };",                      "Line 1: Can't initialise with more than one value" },
            { "span<span<float, 1000000>, 1000000> s;",     "Line 1: The variables need more than 64 MB" },
            { "span<span<span<span<int, 1048576>, 1048576>, 1048576>, 4> s;", "Line 1: The variables need more than 64 MB" },
            { "dyn<int> d = 3;",                            "Line 1: Can't initialise dyn<int> with this value" },
            { "int& x = 1;",                                "Line 1: Can't define a reference here" },
            { "struct S { void x = 1; };",                  "Line 1: Can't use auto on member variables" },
            { "int x = 1; dyn<int> d = x;",                 "Line 1: Can't initialise dyn<int> with this value" },
            { "span<int, 2> x; dyn<double> d = x;",         "Line 1: Can't initialise dyn<double> with this value" },

            { "void f (int a) { return 1; }",               "Line 1: Can't return a value from a void function." },
            { inFunction ("return;"),                       "Line 1: function must return a value" },
            { inFunction ("if (a) { return 1; } else { if (a) { return 2; } else { a = 1; } }"), "Line 1: function must return a value" },
            { inFunction ("const int b = 1; b = 2; return b;"), "Line 1: Can't change constant variable" },
            { inFunction ("const int b = 1; b++; return b;"), "Line 1: Can't change constant variable" },
            { inFunction ("1 = a; return a;"),              "Line 1: Can't change constant variable" },
            { inFunction ("int& b = 1; return b;"),         "Line 1: Can't use rvalues for reference parameters" },
            { "struct S {int a = 1;}; S s; void f (const S& s) { s.a = 1; }", "Line 1: Can't modify const object" },
            { "void f (float x) { if (x) {} else {} }",     "Line 1: Condition must be boolean expression, as x != 0.0f is" },
            { "float f (float x) { return x ? x : x; }",    "Line 1: Condition must be boolean expression, as x != 0.0f is" },
            { "int f (float x) { return !x; }",             "Line 1: Wrong type for logic operation: compare it, as in x == 0.0f" },
            { "void f (float x) { x++; }",                  "Line 1: Can't increment non integer variables." },
            { inFunction ("break; return 1;"),              "Line 1: a break may only be used within a loop or switch" },
            { inFunction ("for (auto& x : a) {} return 1;"), "Line 1: Can't iterate over int" },
            { "span<int, 2> s; void f() { for (float x : s) {} }", "Line 1: iterator type mismatch: float expected: int" },
            { "void f (block b) { for (int x : b) {} }",    "Line 1: Illegal iterator type" },

            { "int g (float x) { return 1; } " + inFunction ("return g (a);"), "Line 1: Wrong argument types for function call: g takes float, and gets int" },
            { "float f (float x) { return Math.pow (x, 3); }", "Line 1: Wrong argument types for function call: pow takes double, double or float, float, and gets float, int" },
            { "int g (int& x) { return 1; } " + inFunction ("return g (a + 1);"), "Line 1: Can't use rvalues for reference parameters" },
            { "span<int, 4> s; " + inFunction ("return s[a];"), "Line 1: Can't use non-constant or non-wrapped index: write wrap<4> i = { 0 };, give i the value, and use i" },
            { "span<int, 4> s; " + inFunction ("return s[4];"), "Line 1: constant index out of bounds" },
            { "span<int, 4> s; " + inFunction ("return s[-1];"), "Line 1: constant index out of bounds" },
            { "span<int, 4> s; " + inFunction ("return s[1.0];"), "Line 1: index must be an integer value" },
            { "span<int, 4> s; wrap<5> i; " + inFunction ("return s[i];"), "Line 1: wrap limit exceeds span size" },
            { "span<int, 4> s; wrap<0> i; " + inFunction ("return s[i];"), "Line 1: wrap limit exceeds span size" },
            { "span<int, 4> s; dyn<int> d = s; " + inFunction ("return d[0];"), "Line 1: Can't use []-operator" },
            { "void f (int a) { a.toSimd(); }",             "Line 1: Can't convert non-span to SIMD span" },
            { "span<int, 8> s; void f() { s.toSimd(); }",   "Line 1: Can't convert non-float to SIMD" },
            { "span<float, 6> s; void f() { s.toSimd(); }", "Line 1: Span needs to be multiple of 4 to be convertible to SIMD" },
            { "float4 x; void f() { x = x % x; }",          "Line 1: Can't use % with float4" },
            { "float4 x; void f() { x = 1.0f - x; }",       "Line 1: Can't use - between a number and a float4: make the number a float4 first" },
            { "wrap<4> w; void f() { w++; }",               "Line 1: Can't use ++ and -- with a wrap: write i = i + 1" },
            { "wrap<4> w; void f() { w += 1; }",            "Line 1: Can't use += with a wrap: write i = i + 1" },
            { "float4 x; void f() { x = -x; }",             "Line 1: Can't use - before a float4: multiply it by -1.0f" },
            { "span<float, 4> s; void g (float& x) { x = 1.0f; } void f() { g (s[2]); }", "Line 1: Can't use an element for a reference parameter: copy it into a variable, and back after the call" },
            { "span<block, 2> s; void f (block b) { s[0] = b; }", "Line 1: Can't keep a block" },
            { "span<block, 2> s; void f (block b) { for (auto& x : s) { x = b; } }", "Line 1: Can't keep a block" },
            { "span<int, 2> s; dyn<double> d; void f() { d = s; }", "Line 1: Can't assignspan<int, 2> to dyn<double>" },
            { "dyn<float> d; void f (float x) { d = x; }",  "Line 1: Can't assignfloat to dyn<float>" },
            { "struct A {int a = 1;}; struct B {int a = 1;}; A a; B b; void f() { a = b; }", "Line 1: Can't cast B to A" },
        });
    }

    // The messages here name what to write instead, so the words of C++ have to be recognised
    // before they are treated as any unknown name. The row with std::hypot expects no replacement,
    // and its message ends after the name. Where a source has two such words, as with sqrtf and
    // M_PI, the first one is reported.
    TEST_CASE ("Messages for those who know C++")
    {
        // A plain const isn't enough for the size of a span: the size is part of the type and has
        // to be known while compiling, so the message asks for static const. The next row is
        // stricter still: on is static const, and yet the first value of state has to be written
        // as a number.
        checkErrors ({
            { inFunction ("while (a) { a = a - 1; } return a;"), "Line 1: There is no while: write for (auto& s : samples), which goes through all elements of a span or a block" },
            { "float f (float x) { return std::sin (x); }", "Line 1: There is no std::sin: write Math.sin" },
            { "float f (float x) { return sqrtf (x) * M_PI; }", "Line 1: There is no sqrtf: write Math.sqrt" },
            { "float f (float x) { return std::hypot (x, x); }", "Line 1: There is no std::hypot" },
            { "float f (float x) { return float (x); }",    "Line 1: Can't cast like this: write (float)x" },
            { "float f (int x) { return static_cast<float> (x); }", "Line 1: There is no static_cast: write (float)x" },
            { "size_t n = 1;",                              "Line 1: There is no size_t: write int" },
            { "float x[4];",                                "Line 1: There are no arrays: write span<float, 64> x" },
            { "float x, y;",                                "Line 1: Each variable needs a line of its own, with a type and a value" },
            { "float x = 0.0f, y = 0.0f;",                  "Line 1: Each variable needs a line of its own, with a type and a value" },
            { "struct S { int a = 1; }; S s[2];",           "Line 1: There are no arrays: write span<S, 64> s" },
            { "const int n = 4; span<float, n> s;",         "Line 1: Span size must be at least 1, and a constant: write static const int" },
            { "static const int on = 1; int state = on;",   "Line 1: The first value of state has to be written as a number: functions can change it" },
            { "enum State { on, off };",                    "Line 1: There is no enum: write static const int for each name" },
            { inFunction ("return a & 7;"),                 "Line 1: There is no & for bits: write x % 8 for x & 7, and x * 8 for x << 3" },
            { "struct S { int a = 1; int g() { return a; } int h() { return g(); } };",
              "Line 1: A function of S can't call another one of it: write g outside of the struct and above it" },
        });
    }

    TEST_CASE ("More names than a compile can bear")
    {
        juce::String code;
        // The text comes to 268,918 characters: 23 in each of the 10,001 definitions besides the
        // digits, and 38,895 digits. One block of 300,000 bytes holds it all, so the string
        // needn't be moved while it grows.
        code.preallocateBytes (300000);

        // With 10000 included, this writes 10,001 names. They have to differ, or the second one
        // would be reported as already defined.
        for (int i = 0; i <= 10000; ++i)
            code << "static const int n" << i << " = 1;";

        // The limit concerns the program as a whole, so the expected message has no line in front,
        // unlike those in the tables.
        CHECK (Program (code).getError() == "The program has too many names");
    }

    TEST_CASE ("Types and objects that would keep a compile busy for minutes")
    {
        const auto repeat = [] (const char* text, int number) { return juce::String::repeatedString (text, number); };
        // Each of the 900 spans is a type of its own, because it contains the next one, but each
        // has a single element. The variable would need no more room than one float, so it is the
        // number of types that has to be refused here, not the memory.
        CHECK (Program (repeat ("span<", 900) + "float" + repeat (", 1>", 900) + " x;").getError() == "The program has too many types");

        juce::String code ("struct S0 { int a = 1; int b = 2; };");

        // Each struct holds two of the one before it, so the number of ints doubles: S0 has 2, S1
        // has 4, and S18 has 2^19 = 524,288, which is 2 MB, from only 19 short definitions. Work
        // done for each single int would thus be repeated half a million times per variable.
        for (int i = 1; i <= 18; ++i)
            code << "struct S" << i << " { S" << i - 1 << " a; S" << i - 1 << " b; };";

        // A thousand variables of 2 MB want 2000 MB: 32 of them fill the 64 MB, and the next one
        // exceeds it. They are all called s, but the message about memory is expected, not the one
        // about a name that is already defined.
        CHECK (Program (code + repeat ("S18 s;", 1000)).getError() == "Line 1: The variables need more than 64 MB");
    }

    // With 500 functions and 500 calls there are 250,000 pairs. The 20 MB allowed below are
    // 20,971,520 bytes, or about 84 for each pair, so a compile that kept more than that per call
    // for each function of the struct would fail.
    TEST_CASE ("Calls of a struct's functions need no memory for all the others")
    {
        juce::String functions;

        for (int i = 0; i < 500; ++i)
            functions << "int g" << i << " (int x) { return x; } ";

        // Read after functions has been built, so that this text isn't counted. In glibc, uordblks
        // is the number of bytes that malloc has handed out and not got back.
        const auto before = mallinfo2().uordblks;
        // The program needs a name: a temporary would have released its memory before it is
        // measured. The 500 calls are 7000 characters, far fewer than the 56,000 that are refused
        // above as too long.
        const Program program ("struct S { int a = 1; " + functions + "}; S s; " + inFunction (juce::String::repeatedString ("a = s.g1 (a); ", 500) + "return a;"));
        // A source that failed early would need little memory and pass the next check without
        // showing anything.
        CHECK (program.getError() == "");
        CHECK (mallinfo2().uordblks - before < 20 << 20);
    }
}
