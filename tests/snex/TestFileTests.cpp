#include <doctest/doctest.h>
#include "snex/testing/TestFileCase.h"
#include "tests/snex/support/Programs.h"
#include "tests/support/TestHome.h"

using namespace snex::jit;

namespace
{

struct Runner final : public juce::UnitTestRunner
{
    void logMessage (const juce::String& message) override      { log << message << "\n"; }

    juce::String log;
};

juce::String run (const juce::String& header, const juce::String& code = "int main (int a) { return a; }")
{
    GlobalScope scope;
    return TestFileCase (scope, "/*BEGIN_TEST_DATA\n" + header + "\nEND_TEST_DATA*/" + code).run().getErrorMessage();
}

} // namespace

TEST_CASE ("Signal language: test files run with all sets of passes")
{
    TestFileCase::setTestFolder (orva::test::testFile ("snex/test_files"));

    for (const auto& passes : snex::test::getPassSets())
    {
        OrvaJITUnitTest test;
        test.optimizations = passes;

        Runner runner;
        runner.setAssertOnFailure (false);
        runner.runTests ({ &test });

        INFO (runner.log);
        REQUIRE (runner.getNumResults() > 0);
        CHECK (runner.getResult (0)->passes == 3);
        CHECK (runner.getResult (0)->failures == 0);
    }

    TestFileCase::setTestFolder ({});
}

TEST_CASE ("Signal language: headers of test files")
{
    CHECK (run ("f: main\nret: int\nargs: int\ninput: 12\noutput: 12") == "");
    CHECK (run ("f: main\nret: int\nargs: int\ninput: 12\noutput: 13") == "FAIL: Expected: 13, Actual: 12");
    CHECK (run ("f: main\nret: int\nargs: int\ninput: 12\nerror: \"x\"") == "FAIL: Expected message: x\nActual message: [No error message]");
    CHECK (run ("") == "Can't find metadata");
    CHECK (run ("f: n::main\nret: int") == "f: n::main: Illegal line");
    CHECK (run ("f: main\nret: void") == "Can't find return type in metadata");
    CHECK (run ("ret: int\nargs: text") == "Can't parse argument type text");
    CHECK (run ("ret: int\nargs: int") == "Input amount mismatch");
    CHECK (run ("f: main\nret: int\nargs: int int int\ninput: 1 2 3\noutput: 0", "int main (int a, int b, int c) { return a + b + c; }")
           == "Tests can only call functions of up to two arguments");
    CHECK (run ("ret: int\nfilename: a.h") == "Don't append file extension in output file name");
    CHECK (run ("ret: block\noutput: a.wav") == "Must supply input buffer");

    GlobalScope scope;
    CHECK (TestFileCase (scope, "BEGIN_TEST_DATA\nret: int\nargs: int\nfilename: half\nEND_TEST_DATA").saveFile.getFileName() == "half.h");
    CHECK (run ("f: main\nret: float\nargs: int\ninput: 1") == "Compiled function doesn't match test data");
    CHECK (run ("f: main\nret: int\nargs: int\ninput: 1", "int main (int& a) { return a; }") == "Compiled function doesn't match test data");
}

TEST_CASE ("Signal language: a test file only writes new audio files")
{
    const auto folder = orva::test::testHome().getChildFile ("test_files"), waves = folder.getChildFile ("wave_files"), notes = waves.getChildFile ("notes.txt");
    waves.createDirectory();
    orva::test::testFile ("snex/test_files/wave_files/ramp.wav").copyFileTo (waves.getChildFile ("ramp.wav"));
    notes.replaceWithText ("mine");
    TestFileCase::setTestFolder (folder);

    const auto runWithOutput = [] (const juce::String& name)
    {
        return run ("f: main\nret: block\nargs: block\ninput: ramp.wav\noutput: " + name, "block main (block b) { return b; }");
    };

    CHECK (runWithOutput ("new.wav") == waves.getChildFile ("new.wav").getFullPathName() + " was created");
    CHECK (runWithOutput ("new.wav") == "");
    CHECK (run ("f: main\nret: float\nargs: block float\ninput: ramp.wav 2\noutput: 0", "float main (block b, float x) { b[1] = x; return b[1]; }") == "FAIL: Expected: 0.f, Actual: 2.f");
    CHECK (runWithOutput ("notes.txt") == "File notes.txt can not be opened");
    CHECK (notes.loadFileAsString() == "mine");
    CHECK (runWithOutput ("../outside.wav") == "File " + folder.getChildFile ("outside.wav").getFullPathName() + " does not exist");
    CHECK (! folder.getChildFile ("outside.wav").exists());
    TestFileCase::setTestFolder ({});
}
