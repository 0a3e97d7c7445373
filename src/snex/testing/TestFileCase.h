#pragma once

#include <juce_audio_basics/juce_audio_basics.h>
#include "snex/runtime/DebugHandler.h"
#include "snex/runtime/GlobalScope.h"
#include "snex/runtime/JitCompiledFunctionClass.h"

namespace snex::jit
{

/** A program that says in a comment what must come of it:

        BEGIN_TEST_DATA
          f: main                   the function to call
          ret: int                  what it returns: int, bool, float, double or block
          args: int                 and takes, with spaces between several
          input: 12                 one value for each argument; for a block the name of an audio file
          output: 12                the result
          error: ""                 or the message that the compiler must give
          filename: ""              the name under which the playground saves the program
        END_TEST_DATA

    A block's output file that doesn't exist is written, if it lies in the folder of the audio files. */
class TestFileCase
{
public:
    TestFileCase (juce::UnitTest*, GlobalScope&, const juce::File&);
    TestFileCase (GlobalScope&, const juce::String& code);

    /** Compiles the program, calls the function and compares. The unit test, if there is one, gets what comes of it. */
    juce::Result run();

    /** Where the test files lie, with their audio files in "wave_files". Beside the program, unless somebody sets another one. */
    static juce::File getTestFolder();
    static void setTestFolder (const juce::File&);

    static juce::File getWaveFile (const juce::String& name);

    juce::String assembly;                      /**< of the last run */
    JitCompiledFunctionClass::Ptr program;      /**< the same, null after an error */
    DebugHandler* debugHandler = nullptr;
    GlobalScope& memory;
    const juce::File testFile;
    juce::File saveFile;                        /**< from "filename" */
    juce::Result result = juce::Result::ok();
    const juce::String code;
    FunctionEntry function;
    juce::UnitTest* const unitTest = nullptr;
    std::vector<TypedValue> inputs;
    TypedValue expectedResult, actualResult;
    juce::String expectedError;

private:
    void parseMetadata();
    void parseSignature (const juce::StringPairArray&);
    void parseInputs (const juce::StringPairArray&);
    void parseOutput (const juce::StringPairArray&);

    juce::Result checkErrorMessage (const juce::String& expected) const;
    juce::Result reportBlock();
    juce::Result reportNumber() const;
    void call();

    static juce::Result compareBlocks (const TypedValue& expected, const TypedValue& actual);
    static juce::StringArray splitTokens (const juce::String&, const juce::String& separator);

    std::vector<std::unique_ptr<juce::AudioBuffer<float>>> inputBuffers;
    juce::AudioBuffer<float> expectedBuffer;
    juce::File waveFileToCreate;

    JUCE_DECLARE_NON_COPYABLE (TestFileCase)
};

/** Runs all test files. JUCE knows it under the name "OrvaJIT UnitTest". */
class OrvaJITUnitTest final : public juce::UnitTest
{
public:
    OrvaJITUnitTest();
    void runTest() override;

    /** The passes to run them with. */
    juce::StringArray optimizations;

    /** The only file to run, if it isn't empty. */
    juce::String soloFile;
};

} // namespace snex::jit
