/*
 * Runs small programs, each with one argument for f and the result expected from it as text, to
 * pin down how the language behaves. They stand in three lists: what differs from C++, variables
 * and functions, and loops and containers. Each list goes to check in a case of its own, and
 * getExamples joins them into one vector. The text of a result shows its type as well: "0" is an
 * int, "1." a double and "0.f" a float. The last case builds very long programs and limits the
 * time they take.
 */
#include "tests/snex/support/Programs.h"

using snex::jit::TypedValue;

namespace snex::test
{

// With 8, a - 2 - 2 is 8 - (2 - 2) = 8, where C++ gives 4; with 64, a / 4 * 2 is 64 / (4 * 2) = 8
// instead of 32. !a + 1 with 1 is !(1 + 1), and flipping the lowest bit of 2 gives 3. x * 2 turns
// 0.75 into the int 0 first, as the right side is an int, while 2 * x stays a float and gives 1.5.
// a < 2.5 compares as int, so 2 < 2 is false. The smallest int divided by -1 stays what it is, and
// its remainder is 0.
static const std::vector<Example> differences
{
    // Equal operators group from the right, and "+" binds weaker than "-".
    { "int f (int a) { return a - 2 - 2; }",                            TypedValue (8),     "8" },
    { "int f (int a) { return a / 4 * 2; }",                            TypedValue (64),    "8" },
    { "int f (int a) { return a - 2 + 2; }",                            TypedValue (8),     "8" },
    { "int f (int a) { return a + 2 - 3; }",                            TypedValue (8),     "7" },

    // "!" covers the rest of the condition, and flips one bit.
    { "int f (int a) { return !a && 1; }",                              TypedValue (0),     "1" },
    { "int f (int a) { return !a + 1; }",                               TypedValue (1),     "3" },
    { "int f (int a) { return a && a || 0; }",                          TypedValue (1),     "1" },

    // The right side decides the type of arithmetic, the left one that of a comparison.
    { "float f (float x) { return x * 2; }",                            TypedValue (0.75f), "0.f" },
    { "float f (float x) { return 2 * x; }",                            TypedValue (0.75f), "1.5f" },
    { "int f (int a) { return a < 2.5; }",                              TypedValue (2),     "0" },
    { "int f (double x) { return x > 2; }",                             TypedValue (2.5),   "1" },

    // A value that isn't a number is equal to everything, and less.
    { "int f (double x) { return x == 1.0; }",                          TypedValue (std::nan ("")), "1" },
    { "int f (double x) { return x <= 1.0; }",                          TypedValue (std::nan ("")), "1" },
    { "int f (double x) { return x != 1.0; }",                          TypedValue (std::nan ("")), "0" },
    { "int f (double x) { return x > 1.0; }",                           TypedValue (std::nan ("")), "0" },

    // Nothing traps.
    { "int f (int a) { return 10 / a; }",                               TypedValue (0),     "0" },
    { "int f (int a) { return 10 % a; }",                               TypedValue (0),     "0" },
    { "int f (int a) { int b = -1; return a / b; }",                    TypedValue (std::numeric_limits<int>::min()), "-2147483648" },
    { "int f (int a) { int b = -1; return a % b; }",                    TypedValue (std::numeric_limits<int>::min()), "0" },
};

// A copy must keep its value when the original changes: m holds 0 while inc() makes n 1, so n - m
// is 1. A parameter by value belongs to the callee: h (3.0f) + x gives 1.5 + 1, with the caller's
// x untouched. A reference writes through, so calling add twice turns n from 3 into 5. Members
// live on between calls: a goes from 5 to 7 to 8. With 1, a++ gives 1 and leaves 2, hence 12. In
// the long sum, 60 terms of 2 and a last 1 make 121.
static const std::vector<Example> variables
{
    { "int x = 0; int f (int c) { x = 5; if (c) { return 1; } return x; }",                                             TypedValue (0),     "5" },
    { "int on = 1; int f (int a) { if (on) { return a; } return 0; }",                                                  TypedValue (12),    "12" },
    { "float a = 1.0f; float b = 2.0f; float f (float x) { float r = x > 0.0f ? a : b; return r + a; }",                 TypedValue (-1.0f), "3.f" },
    { "int n = 0; void inc() { n += 1; } int f (int a) { int m = n; inc(); return n - m; }",                             TypedValue (0),     "1" },
    { "int n = 0; int next (int a) { n += 1; return n; } int f (int a) { int u = next (a); return n; }",                  TypedValue (0),     "1" },
    { "float g (float x) { if (x > 0.0f) { return 1.0f; } return 2.0f; } float f (float x) { return g (x); }",            TypedValue (-1.0f), "2.f" },
    { "float h (float x) { x *= 0.5f; return x; } float f (float x) { float a = h (x); return a + x; }",                  TypedValue (1.0f),  "1.5f" },
    { "float h (float x) { x *= 0.5f; return x; } float f (float x) { return h (3.0f) + x; }",                           TypedValue (1.0f),  "2.5f" },
    { "float f (float x) { if (x > 0.0f) { if (x > 1.0f) { return 1.0f; } } return 0.5f; }",                             TypedValue (0.5f),  "0.5f" },
    { "void add (float& x) { x += 1.0f; } float f (float x) { float y = x; add (y); return y; }",                        TypedValue (1.0f),  "2.f" },
    { "void add (int& x) { x += 1; } int n = 3; int f (int x) { add (n); add (n); return n; }",                          TypedValue (1),     "5" },
    { "int f (int x) { int& r = x; r = 7; return x; }",                                                                TypedValue (1),     "7" },
    { "int g (int x) { return x + 1; } int f (int x) { return g (g (g (x))); }",                                         TypedValue (1),     "4" },
    { "int f (int a) { if (a > 0) { int x = 1; return x; } else { float x = 2.5f; return (int)x; } }",                    TypedValue (0),     "2" },
    { "struct S { double a = 1.0; int b = 2; }; span<S, 3> s; int f (int i) { return s[1].b; }",                         TypedValue (0),     "2" },
    { "struct S { int a = 5; int add (int x) { int b = x; a += b; return a; } }; S s; int f (int i) { s.add (i); return s.add (1); }", TypedValue (2), "8" },
    { "struct S { int a = 1; int get (int a) { return a; } }; S s; int f (int i) { return s.get (i); }",                 TypedValue (7),     "7" },
    { "namespace n { static const int N = 2 * 3; int g (int x) { return x * N; } } int f (int x) { return n::g (x) + n::N; }", TypedValue (2), "18" },
    { "float& g (float x) { return x; } float f (float x) { return g (x); }",                                           TypedValue (1.5f),  "1.5f" },
    { "int f (int a) { int b = a++; return b * 10 + a; }",                                                             TypedValue (1),     "12" },
    { "int f (int a) { int b = --a; return b * 10 + a; }",                                                             TypedValue (2),     "11" },

    { "float f (float x) { return -(x * 2.0f) - -Math.abs (x); }",                                                       TypedValue (1.5f),  "-1.5f" },
    { "int n = 1; void g (int a) { if (a > 2) { n = a; } } int f (int a) { g (a); g (1); return n; }",                    TypedValue (5),     "5" },

    { "int f (int a) { Math; return a; }",                                                                             TypedValue (7),     "7" },
    { "static const int N = 7 % -1; int f (int a) { return N; }",                                                      TypedValue (7),     "0" },

    // A compiler that looks at the nodes inside twice at each level never comes to the end.
    { "float f (float x) { return " + juce::String::repeatedString ("x * 2.0f + ", 60) + "x; }",                         TypedValue (1.0f),  "121.f" },

    // Nor does one that counts all blocks of a line, or all lines above them, for each block.
    { "void g (int a) { " + juce::String::repeatedString ("{ a = 1; } ", 4000) + "} int f (int a) { return a; }",        TypedValue (1),     "1" },
};

// A single initial value fills the whole span, so d[7] starts as 1 too. The element of a loop is
// written back at the end of a turn or by continue, but not by break, so d[0] stays 1 there. A
// wrap set up with -1 keeps -1 as its value but picks element 3 of 4, so the first turn adds -10 +
// 4; assigning 12 to a wrap<5> stores 2. Where a reference and a loop reach the same data, each
// write must be seen at once: 1 * 2 + 1 = 3, then 3 * 2 + 1 = 7.
static const std::vector<Example> containers
{
    { "span<float, 8> d = { 1.0f }; float f (float x) { for (auto& s : d) { if (x > 0.0f) { s = 0.0f; } } return d[0]; }",      TypedValue (-1.0f), "1.f" },
    { "span<float, 8> d = { 1.0f }; float f (float x) { for (auto& s : d) { s += x; } return d[0]; }",                         TypedValue (2.0f),  "3.f" },
    { "span<float, 8> d = { 1.0f }; float f (float x) { for (auto& s : d) { s *= 0.5f; s = Math.sin (s); } return d[7]; }",     TypedValue (2.0f),  "0.479426f" },
    { "struct Sum { float y = 0.0f; void run (float& x) { y += x; x = y; } }; Sum sum; span<float, 3> d = { 1.0f }; float f (float x) { for (auto& s : d) { sum.run (s); } return d[2]; }", TypedValue (0.0f), "3.f" },
    { "wrap<4> w = { 2 }; span<int, 4> d = { 1, 2, 3, 4 }; int f (int a) { w = w + 1; w = w + 1; return d[w]; }",               TypedValue (0),     "1" },
    { "wrap<4> w = { -1 }; span<int, 4> d = { 1, 2, 3, 4 }; int f (int a) { for (auto& s : d) { a = (a * 100) + (w * 10) + d[w]; w = w + 1; } return a; }", TypedValue (0), "-5988777" },
    { "wrap<5> w = { 1 }; span<int, 3> d; int f (int a) { for (auto& s : d) { w = w + 1; wrap<5> v = w; a = (a * 10) + v; } return a; }", TypedValue (0), "234" },
    { "wrap<5> w = { 1 }; span<int, 3> d; int g (wrap<5> v) { return 0 + v; } int f (int a) { for (auto& s : d) { w = w + 1; a = (a * 10) + g (w); } return a; }", TypedValue (0), "234" },
    { "span<float, 4> d = { 1.0f }; float f (float x) { for (auto& s : d) { s = 0.0f; break; } return d[0]; }",                TypedValue (2.0f),  "1.f" },
    { "span<float, 4> d = { 1.0f }; float f (float x) { for (auto& s : d) { s = 0.0f; continue; } return d[0]; }",             TypedValue (2.0f),  "0.f" },
    { "float4 v = { 1.0f }; dyn<float> d = v; span<float, 2> z; float f (float x) { for (auto& q : z) { v *= x; for (auto& s : d) { s += 1.0f; } } return v[0]; }", TypedValue (2.0f), "7.f" },
    { "float4 v = { 1.0f }; span<float, 2> z; void g (float4& p) { for (auto& q : z) { p *= 2.0f; for (auto& s : v) { s += 1.0f; } } } float f (float x) { g (v); return v[0]; }", TypedValue (2.0f), "7.f" },
    { "float4 v = { 1.0f }; span<float, 2> z; void g (float4& p) { for (auto& q : z) { v *= 2.0f; p[0] += 1.0f; } } float f (float x) { g (v); return v[0]; }", TypedValue (2.0f), "7.f" },
    { "span<float, 8> d = { 2.0f }; float f (float x) { float& r = d[0]; for (auto& v : d.toSimd()) { v *= r; } return d[7]; }", TypedValue (2.0f), "8.f" },
    { "struct S { float b = 1.0f; }; S s; S t; span<float, 2> z; float f (float x) { float& r = s.b; for (auto& q : z) { s = t; r += x; } return r; }", TypedValue (2.0f), "3.f" },
    { "static const int N = 4; span<int, N> d = { 1, 2, 3, 4 }; int f (int a) { return d[N - 1]; }",                          TypedValue (0),     "4" },
    { "int a = 1; float4 b = { 1.0f }; float f (float x) { b = x; return b[3]; }",                                            TypedValue (3.0f),  "3.f" },
    { "span<float, 5> d = { 1.0f }; wrap<5> i = { 0 }; float f (int a) { i = a; return d[i]; }",                              TypedValue (-1),    "1.f" },
    { "span<int, 5> d = { 1, 2, 3, 4, 5 }; int f (int a) { wrap<5> i; i = a; return d[i] + i; }",                             TypedValue (12),    "5" },
    { "span<int, 3> d = { 1, 2, 3 }; dyn<int> v = d; int f (int a) { int r = v.size(); for (auto& x : v) { r += x; } return r; }", TypedValue (0),   "9" },
    { "int f (int a) { span<int, 3> d = { 1, 2, 3 }; dyn<int> v = d; int r = 0; for (auto& x : v) { r += x; x = a; } return r + d[1]; }", TypedValue (4), "10" },
    { "span<float, 8> d = { 2.0f }; float f (float x) { for (auto& v : d.toSimd()) { v *= x; } return d[7]; }",                TypedValue (3.0f),  "6.f" },
    { "span<span<int, 2>, 2> d = { { 1, 2 }, { 3, 4 } }; int f (int a) { int r = 0; for (auto& p : d) { for (auto& x : p) { r = (r * 10) + x; } } return r + d[1][0]; }", TypedValue (0), "1237" },
    { "int f (int a) { float4 v = { 1.0f, 2.0f, 3.0f, 4.0f }; dyn<float> d; d = v; for (auto& x : d) { a += (int)x; } return a; }", TypedValue (0), "10" },
    { "float4 v = { 1.0f, 2.0f, 3.0f, 4.0f }; float f (float x) { v = 2 * v; float4 w = x + v; return w[2]; }",                TypedValue (1.0f),  "7.f" },
    { "static const block none = 1; float f (float x) { for (auto& s : none) { x += 1.0f; } none[3] = x; return x; }",          TypedValue (1.0f),  "1.f" },
    { "struct E { int add (int x) { return x + 1; } }; span<E, 3> d; dyn<E> v = d; int f (int a) { for (auto& e : d) { a = e.add (a); } for (auto& e : v) { a = e.add (a); } return a; }", TypedValue (4), "10" },
    { "struct P { int x = 1; int y = 2; }; span<P, 3> d; int f (int a) { for (auto& p : d) { p.x += a; } return d[0].x + d[2].x; }", TypedValue (4), "10" },
};

std::vector<Example> getExamples()
{
    // Works on a copy, so the three lists stay as they are. They are filled when the program
    // starts, in no fixed order relative to the static objects of other files, so those must not
    // call this while they are being built.
    auto examples = differences;
    examples.insert (examples.end(), variables.begin(), variables.end());
    examples.insert (examples.end(), containers.begin(), containers.end());
    return examples;
}

TEST_SUITE ("Signal language")
{
    TEST_CASE ("Where it differs from C++")       { check (differences); }
    TEST_CASE ("Variables of classes, structs and functions")       { check (variables); }
    TEST_CASE ("Loops and containers")       { check (containers); }

    // Guards the time that compiling takes: work that grows with the square of the length, or
    // doubles with each level, would show here long before it does in ordinary programs.
    TEST_CASE ("Many branches in each other, and long sums, compile in no time")
    {
        // 490 ones and then a itself, so the statement adds 490 to a. As equal operators group
        // from the right, this is one expression nested 490 levels deep.
        const auto sum = "a = " + juce::String::repeatedString ("1 + ", 490) + "a; ";
        juce::String code;

        // Every else holds the next if, so the 900 branches lie inside one another. With 1 as
        // argument no condition is true, so control passes all of them and reaches a = 0. The six
        // sums after that make 6 * 490 = 2940 from it, whatever a was before.
        for (int i = 0; i < 8; ++i)
            code << "int f" << i << " (int a) { " << juce::String::repeatedString ("if (a > 5) { a = 1; } else ", 900) << "a = 0; " << juce::String::repeatedString (sum, 6) << "return a; }\n";

        // Taken after the text is put together, so that only compiling and running are measured.
        const auto start = juce::Time::getMillisecondCounter();
        // The program is built within this expression, with the last of the pass sets. All eight
        // functions have to be compiled, although only the last one is called. A wrong result
        // would show that a branch or a term was lost on the way.
        CHECK (Program (code, getPassSets().back()).call ("f7", { TypedValue (1) }).toInt() == 6 * 490);
        // The counter is unsigned, so the difference is right even if it starts again from 0 in
        // between.
        CHECK (juce::Time::getMillisecondCounter() - start < 15000);       // it was a minute
    }
}

} // namespace snex::test
