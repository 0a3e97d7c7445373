/*
 * Checks what programs can use beyond the language itself, such as ramps, events, chains, Math and
 * Console, and what native code can take from a compiled program. The cases about callbacks follow
 * one path: compile gives a JitObject, this goes into callbacks.obj, and setupCallbacks then finds
 * the functions that fit, so nothing in callbacks is read before that call. The scope is declared
 * ahead of the objects made with it and so outlives them. Formulas at the end go through
 * JitExpression instead.
 */
#include <cmath>
#include "snex/library/Ramp.h"
#include "snex/runtime/CallbackCollection.h"
#include "snex/runtime/JitExpression.h"
#include "tests/snex/support/Programs.h"
#include "tests/support/Messages.h"

using namespace snex;
using namespace snex::test;
using snex::jit::TypedValue;

namespace
{

// Joins the messages without adding anything between them, so a test can check how the whole text
// begins and ends.
struct Log final : public jit::DebugHandler
{
    void logMessage (const juce::String& message) override      { text << message; }

    juce::String text;
};

// Ends the test at once if the code has an error, so callers go on only with a program that
// compiled. The compiler lives only in here, while the scope belongs to the caller and has to
// stay.
jit::JitObject compile (jit::GlobalScope& scope, const juce::String& code)
{
    jit::Compiler compiler (scope);
    const jit::JitObject result (compiler.compileToFunctionClass (code));
    REQUIRE (compiler.getCompileResult().getErrorMessage() == "");
    return result;
}

} // namespace

TEST_SUITE ("Signal language: library")
{
    TEST_CASE ("Types that are registered")
    {
        // 1000 steps per second and 4 milliseconds make four steps of 0.25. advance() gives the
        // value before its step, so the third call returns 0.5 and get() then sees 0.75, together
        // 1.25. reset() jumps to the target, and set() without prepare() gets there at once. Of
        // channel 0x1ff the lower eight bits remain, which lie in the second byte of dword1:
        // 0xff00 is 65280. A chain passes a call on to its members in turn: the resets give 7 + 5
        // + 7 = 19, and two gains of 0.5 turn 8 into 2.
        check ({
            // The native functions and the code that stands for them give the same.
            { "sfloat s; float f (float x) { s.prepare (1000.0, 4.0); s.set (x); s.advance(); s.advance(); return s.advance() + s.get(); }",     TypedValue (1.0f),  "1.25f" },
            { "sdouble s; double f (double x) { s.set (x); return s.get(); }",                                                                 TypedValue (0.5),   "0.5" },
            { "sfloat s; float f (float x) { s.prepare (1000.0, 4.0); s.set (x); s.advance(); s.reset(); return s.get(); }",                     TypedValue (1.0f),  "1.f" },
            { "sfloat s; float f (float x) { s.set (x); s.reset(); return s.get(); }",                                                         TypedValue (0.5f),  "0.5f" },
            { "sfloat s; int f (double x) { s.prepare (x, 20.0); return s.numSteps; }",                                                        TypedValue (44100.0), "0" },
            { "sfloat s; int f (double x) { s.prepare (x, 20.0); return s.numSteps; }",                                                        TypedValue (0.0),   "-2147483648" },

            { "OrvaEvent e; int f (int c) { e.setChannel (c); return e.dword1; }",                                                             TypedValue (0x1ff), "65280" },
            { "OrvaEvent e; int f (int n) { e.setNoteNumber (n); return e.getNoteNumber() + e.getChannel(); }",                                TypedValue (60),    "60" },

            { "struct A { int a = 1; void reset() { a = 7; } }; struct B { double b = 1.0; int c = 2; void reset() { c = 5; } };"
              "container::chain<A, B, A> c; int f (int x) { c.reset(); return c.get<0>().a + c.get<1>().c + c.get<2>().a; }",                    TypedValue (0),     "19" },
            { "struct Gain { float g = 0.5f; void processSingle (span<float, 2>& d) { for (auto& s : d) { s *= g; } } };"
              "container::chain<Gain, Gain> c; float f (float x) { span<float, 2> d = { 1.0f }; d[1] = x; c.processSingle (d); return d[1]; }",   TypedValue (8.0f),  "2.f" },
        });

        // Stored programs may have such names of their own.
        for (const auto* const own : { "struct OrvaEvent { float a = 7.0f; }; OrvaEvent e; float f (float x) { return e.a; }",
                                       "float sfloat = 3.5f; float f (float PrepareSpecs) { sfloat = sfloat * PrepareSpecs; return sfloat; }" })
        {
            // A new scope for each program keeps their names apart. Both return 7 for the argument
            // 2: the first ignores it, and the second computes 3.5 * 2.
            jit::GlobalScope scope;
            CHECK (compile (scope, own).getFunction ("f").call<float> (2.0f) == 7.0f);
        }

        // A called getVelocity() would give 200.
        CHECK (Program ("OrvaEvent e; int f (int v) { e.setVelocity (v); return e.getVelocity(); }").call ("f", { TypedValue (200) }).toInt() == -56);

        // Each pair holds a program that must be refused and the exact message. A chain has no
        // reset of its own to fall back on, so the message names the member A that lacks it.
        // Indices start at 0, so get<1> on a chain of one is already out of range.
        checkErrors ({
            { "struct A { int a = 1; }; container::chain<A> c; void f() { c.reset(); }",        "Line 1: A does not have a method reset" },
            { "struct A { int a = 1; }; container::chain<A> c; void f() { c.get<1>(); }",       "Line 1: Can't find subtype with index 1" },
            { "struct A { int a = 1; }; container::chain<A> c; void f() { c.get<A>(); }",       "Line 1: template type mismatch. Expected integer value" },
            { "struct A { int a = 1; }; container::chain<A> c; void f() { c.get<0, 1>(); }",    "Line 1: template amount mismatch. Expected 1" },
            { "struct A { int a = 1; }; container::chain<A> c; void f() { c.get<1.5>(); }",     "Line 1: Can't use non-integers as template argument" },
            { "struct A { int a = 1; }; container::chain<A> c; void f() { c.get<+>(); }",       "Line 1: Invalid template parameter: +" },
            { "struct A { int a = 1; }; container::chain<A, A> c = { { 1 } };",                 "Line 1: initialiser amount mismatch." },
            { "int x = 1; container::chain<x> c;",                                              "Line 1: Can't use non-complex types as variadic argument" },
            { "container::chain<int> c;",                                                       "Line 1: Found 'int' when expecting '>'" },
        });
    }

    TEST_CASE ("Called from native code, ramps and events do the same but for limits")
    {
        sfloat ramp;
        ramp.prepare (1000.0, 4.0);
        ramp.set (1.0f);

        // Quarters are exact in a float, so == is enough here. The last two values show that the
        // ramp reaches its target after four steps and stays there.
        for (const auto expected : { 0.0f, 0.25f, 0.5f, 0.75f, 1.0f, 1.0f })
            CHECK (ramp.advance() == expected);
    }

    TEST_CASE ("Math")
    {
        // Several results show a limit: gain2db stops at -100, where a gain of 1.0e-6 would be
        // -120, and db2gain turns -100 into exactly 0. round gives 1 for 0.499999999, which
        // std::round would make 0. sign gives -1 for -3.5, and with the absolute value this makes
        // 2.5. A random number can't be compared with a fixed one, so its program tests the range
        // from 0 to 1 and returns 1 if it fits.
        check ({
            { "double f (double x) { return Math.sign (x) + Math.abs (x); }",       TypedValue (-3.5),      "2.5" },
            { "double f (double x) { return Math.gain2db (x); }",                   TypedValue (1.0e-6),    "-100." },
            { "float f (float x) { return Math.db2gain (x); }",                     TypedValue (-100.0f),   "0.f" },
            { "double f (double x) { return Math.round (x); }",                     TypedValue (0.499999999), "1." },
            { "float f (float x) { return Math.range (x, 0.0f, 1.0f); }",           TypedValue (7.0f),      "1.f" },
            { "int f (int x) { return Math.max (Math.min (x, 5), 2); }",            TypedValue (9),         "5" },
            { "double f (double x) { return Math.PI * x; }",                        TypedValue (2.0),       "6.28319" },
            { "double f (double x) { return Math.sqrt (4.0) * x; }",                TypedValue (2.0),       "4." },
            { "float f (float x) { float r = Math.random(); return r >= 0.0f ? (r <= 1.0f ? 1.0f : 0.0f) : 0.0f; }", TypedValue (0.0f), "1.f" },
        });
    }

    TEST_CASE ("Programs print to whoever listens")
    {
        // Declared before the scope, so the listener is still there when the scope goes.
        Log log;
        jit::GlobalScope scope;
        const auto program = compile (scope, "int n = 5; int f (int x) { Console.dump(); return Console.print (x) + (int)Console.print (0.5f); }");

        // Nobody listens yet, and the result must be the same as with a listener: print returns
        // its argument, so this is 3 + (int)0.5 = 3.
        CHECK (program.getFunction ("f").call<int> (3) == 3);
        scope.addDebugHandler (&log);
        CHECK (program.getFunction ("f").call<int> (3) == 3);
        // Gives the messages time to arrive before the text is looked at.
        orva::test::pumpMessages (100);
        CHECK (log.text.startsWith ("Dumping root data table\nint int n{ Value: 5, Size: 4, Offset: 0, Absolute: "));
        // The order shows that dump() and then the left and the right side of the sum ran one
        // after the other.
        CHECK (log.text.endsWith (" }\n\n3\n0.5\n"));
    }

    TEST_CASE ("Only what never changes is said to be constant")
    {
        Log log;
        jit::GlobalScope scope;
        scope.addOptimizationPass ("ConstantFolding");
        jit::Compiler compiler (scope);
        compiler.setDebugHandler (&log);
        // Of the three variables only once keeps its value: more is changed through the reference
        // in add, and n in reset. A warning about either of those would be wrong.
        compiler.compileToFunctionClass ("int n = 1; void add (int& x) { x += 1; } void reset() { n = 0; }\n"
                                         "int f (int a) { int once = 5;\nint more = 6; add (more); return a + (once * more) + n; }");

        CHECK (log.text.startsWith ("WARNING: Line 2: const value is declared as non-const\n"));
        // The last WARNING is also the first one, so there is exactly one.
        CHECK (log.text.lastIndexOf ("WARNING") == 0);
    }

    TEST_CASE ("What a node calls")
    {
        jit::GlobalScope scope;
        CallbackCollection callbacks;
        // The functions in the namespace other carry names that count, and must not be taken: its
        // setGain would be a third parameter, and its processSample would return 0.
        callbacks.obj = compile (scope, "namespace other { float processSample (float x) { return 0.0f; } void setGain (double g) {} }"
                                        "float gain = 1.0f; struct Event { int a = 0; int b = 0; }; int last = 0;"
                                        "void prepare (double rate, int size, int channels) {} void handleEvent (Event& e) { last = e.b; }"
                                        "void setGain (double g) { gain = (float)g; } void setMix (int m) {}"
                                        "void processChannel (block b, int c) { for (auto& s : b) { s *= gain; } b[100000] = 7.0f; b[-1] = 7.0f; }"
                                        "float processSample (float x) { return x * gain; }");
        callbacks.setupCallbacks();

        CHECK (callbacks.bestCallback[0] == CallbackCollection::Sample);
        CHECK (callbacks.bestCallback[1] == CallbackCollection::Channel);
        CHECK (callbacks.prepareFunction);
        CHECK (! callbacks.resetFunction);
        CHECK (callbacks.eventFunction);
        // setMix is listed although it takes an int, but its function stays empty, as the last
        // check here shows. The name of a parameter is what follows "set".
        REQUIRE (callbacks.parameters.size() == 2);
        CHECK (callbacks.parameters[0].name == juce::Identifier ("Gain"));
        CHECK (! callbacks.parameters[1].f);

        // Sets gain to 0.5 in the data of the program, which both callbacks below then use: 3 *
        // 0.5 = 1.5.
        callbacks.parameters[0].f.call (0.5);
        CHECK (callbacks.callbacks[CallbackCollection::Sample].call<float> (3.0f) == 1.5f);

        // The block covers only the four values in the middle. The 9 on either side shows what
        // happens outside it: a write to b[-1] would turn the first one into 7, and a loop that
        // ran one too far would halve the last one.
        std::array<float, 6> samples { 9.0f, 1.0f, 2.0f, 3.0f, 4.0f, 9.0f };
        TypedValue block (samples.data() + 1, 4), empty (nullptr, 0);
        callbacks.callbacks[CallbackCollection::Channel].call (&block, 0);
        CHECK (samples == std::array<float, 6> { 9.0f, 0.5f, 1.0f, 1.5f, 2.0f, 9.0f });
        // A block of length 0 without an address: the loop has no turns, and the two writes after
        // it must not reach memory either.
        callbacks.callbacks[CallbackCollection::Channel].call (&empty, 0);

        // Another voice begins from the start.
        juce::HeapBlock<char> voice (callbacks.obj->getData().getDataSize(), true);
        // The new block gets the initial values of the program, not those that the first one has
        // by now. So gain is 1 again after useData, and 3 stays 3, although setGain made it 0.5
        // before. From then on the functions work on voice, which has to stay as long as they are
        // called.
        callbacks.obj->getData().initialiseBlock (voice);
        callbacks.useData (voice);
        CHECK (callbacks.callbacks[CallbackCollection::Sample].call<float> (3.0f) == 3.0f);
    }

    TEST_CASE ("A program may have functions for itself that are called like those for the node")
    {
        jit::GlobalScope scope;
        CallbackCollection callbacks;
        // Each name is there twice, once with the signature that the node calls and once as a
        // helper. The order differs on purpose between the pairs of definitions: neither the first
        // nor the last one may simply be taken, only the one whose arguments fit.
        const juce::String code ("float gain = 1.0f; void setGain (float g) { gain = g; } void setGain (double g) { setGain ((float)g); }"
                                 "float processSample (float x, int c) { return x * gain; } float processSample (float x) { return processSample (x, 0); }");
        callbacks.obj = compile (scope, code);
        callbacks.setupCallbacks();

        // The two setGain make one parameter, and its function must be the one for double, which
        // passes the value on to the other.
        REQUIRE (callbacks.parameters.size() == 1);
        REQUIRE (callbacks.parameters[0].f);
        callbacks.parameters[0].f.call (0.5);
        CHECK (callbacks.callbacks[CallbackCollection::Sample].call<float> (3.0f) == 1.5f);
        // The helpers are called from within the program, so nothing is told about them.
        CHECK (CallbackCollection::findUncalledFunctions (callbacks.obj, code).empty());
    }

    TEST_CASE ("A program for two channels plays with one: what it writes into the other one is there until the next frame")
    {
        jit::GlobalScope scope;
        CallbackCollection callbacks;
        // Within a frame f[1] must keep what is written, or f[0] would not become 0.5. At the
        // start of the next frame it must be 0 again: if the 0.5 stayed in it, other would be 0.5
        // and the second result 1.
        callbacks.obj = compile (scope, "void processFrame (block f) { float other = f[1]; f[1] = f[0] * 0.5f; f[0] = f[1] + other; }");
        callbacks.setupCallbacks();

        for (int i = 0; i < 3; ++i)
        {
            // Set anew in each turn, since the call writes its result over it.
            float sample = 1.0f;
            callbacks.processFrame (callbacks.obj->getData().getData(), &sample, 1);
            CHECK (sample == 0.5f);
        }
    }

    TEST_CASE ("Wrong signatures are not called")
    {
        jit::GlobalScope scope;
        CallbackCollection callbacks;
        // Each name fits but not the arguments: a block instead of an event, a reference instead
        // of a value, and one argument instead of three. A call with other arguments than the
        // function expects would read the wrong registers or memory, so such functions must stay
        // out.
        callbacks.obj = compile (scope, "void handleEvent (block b) { b[0] = 1.0f; } float processSample (float& x) { return x; } void prepare (double x) {}");
        callbacks.setupCallbacks();

        CHECK (! callbacks.eventFunction);
        CHECK (! callbacks.prepareFunction);
        CHECK (callbacks.bestCallback[0] == CallbackCollection::None);

        // Each function stands on a line of its own, so that the number in a warning tells which
        // one is meant. helper is called by processSample, and reset and processSample have the
        // right form, so those three are not told.
        const juce::String code ("float helper (float x) { return x; }\nvoid handleEvent (int e) {}\nvoid prepare (double r, int b) {}\nvoid setFreq (float f) {}\n"
                                 "void noteOn (int n) {}\nvoid reset() {}\nfloat processSample (float x) { return helper (x); }");
        juce::StringArray told;

        for (const auto& warning : CallbackCollection::findUncalledFunctions (compile (scope, code), code))
            told.add (warning.toString());

        CHECK (told.size() == 4);
        CHECK (told[0] == "Line 2: the node never calls this handleEvent: write void handleEvent (OrvaEvent& event)");
        CHECK (told[1] == "Line 3: the node never calls this prepare: write void prepare (double sampleRate, int blockSize, int numChannels)");
        CHECK (told[2] == "Line 4: the node never calls this setFreq: write void setFreq (double value)");
        CHECK (told[3].startsWith ("Line 5: noteOn is never called"));

        // The bytes of an event would be taken for an address or an index.
        for (const auto* const member : { "dyn<float> m;", "span<block, 1> m;", "span<wrap<4>, 2> m;" })
        {
            // The function has the right name and form, so only the member can be the reason for
            // refusing it. Two of the three lie inside a span, which shows that elements are
            // looked at as well.
            callbacks.obj = compile (scope, "struct Event { " + juce::String (member) + " }; void handleEvent (Event& e) {}");
            callbacks.setupCallbacks();
            CHECK (! callbacks.eventFunction);
        }
    }

    TEST_CASE ("Formulas")
    {
        // input is the name under which a formula gets its argument; inputs is unknown, and serves
        // for the error below.
        const JitExpression::Ptr twice (new JitExpression ("input * 2.0")), wrong (new JitExpression ("inputs * 2.0"));
        const JitExpression::Ptr whole (new JitExpression ("input * 2 - (input > 1 ? 0x10 : 1) /* or 3 */"));
        CHECK (twice->getValue (3.0) == 6.0);
        // 2 * 0.25 - 1 = -0.5, and for 3, where the condition holds, 6 - 16 = -10. The comment in
        // the formula is skipped, and whole numbers work together with the double input.
        CHECK (whole->getValue (0.25) == -0.5);
        CHECK (whole->getValue (3.0) == -10.0);
        // The number doesn't fit into an int of 32 bits, and must still keep its value.
        CHECK (JitExpression ("input / 4294967296").getValue (4294967296.0) == 1.0);
        // A leading 0 makes a number octal, as in C++: 8 + 16 = 24, while a decimal 10 would give
        // 26.
        CHECK (JitExpression ("input * 010 + 0x10").getValue (1.0) == 24.0);
        // A formula with an error gives back its input unchanged, so callers who need to know must
        // ask for the message.
        CHECK (wrong->getValue (3.0) == 3.0);
        CHECK (wrong->getErrorMessage() == "Line 1: inputs can't be resolved");
    }
}
