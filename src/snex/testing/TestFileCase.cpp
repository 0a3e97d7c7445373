/*
 * Runs a test that is described in a header within its own source text. The constructors parse
 * that header at once and leave the first error in `result`, where run() finds it before it
 * compiles anything. Otherwise run() compiles the code, checks the function's types, calls it with
 * the inputs from the header and compares what comes back. With a unit test object, differences
 * are reported there; without one, the returned result tells of them.
 */
#include "snex/testing/TestFileCase.h"

#include "codec/CodecTestTools.h"
#include "snex/runtime/Compiler.h"

namespace snex::jit
{

namespace
{

juce::File& getFolderSetting()
{
    // One setting for all test cases, made at the first use. An empty file means that no folder
    // was chosen.
    static juce::File folder;
    return folder;
}

/** A void type is none. */
Types::TypeId getTypeFromName (const juce::String& name)
{
    if (name == "float")                    return Types::Float;
    if (name == "double")                   return Types::Double;
    if (name == "int" || name == "bool")    return Types::Integer;
    if (name == "block")                    return Types::Block;

    return Types::Void;
}

TypedValue readNumber (const juce::String& text, Types::TypeId type)
{
    // Text that isn't a number gives 0. Whole numbers are read directly; the others are read as
    // doubles and then converted, to a float for example.
    return type == Types::Integer ? TypedValue (text.getIntValue()) : TypedValue (text.getDoubleValue()).convertedTo (type);
}

juce::String withoutQuotes (const juce::String& text)       { return text.trim().trimCharactersAtStart ("\"").trimCharactersAtEnd ("\""); }

TypedValue makeBlock (juce::AudioBuffer<float>& buffer)
{
    // Refers to the first channel without copying it, so the buffer has to outlive the value.
    return { buffer.getNumChannels() > 0 ? buffer.getWritePointer (0) : nullptr, buffer.getNumSamples() };
}

} // namespace

juce::File TestFileCase::getTestFolder()
{
    const auto& setting = getFolderSetting();
    return setting != juce::File() ? setting : juce::File::getSpecialLocation (juce::File::currentApplicationFile).getSiblingFile ("test_files");
}

void TestFileCase::setTestFolder (const juce::File& folder)         { getFolderSetting() = folder; }
// With an empty name this is the wave folder itself, which parseOutput() uses as the boundary for
// new files.
juce::File TestFileCase::getWaveFile (const juce::String& name)     { return getTestFolder().getChildFile ("wave_files").getChildFile (withoutQuotes (name)); }

TestFileCase::TestFileCase (juce::UnitTest* test, GlobalScope& scope, const juce::File& file)
    : memory (scope), testFile (file), code (file.loadFileAsString()), unitTest (test)
{
    parseMetadata();
}

TestFileCase::TestFileCase (GlobalScope& scope, const juce::String& text) : memory (scope), code (text)
{
    parseMetadata();
}

//==============================================================================
/** Cuts a text at all separators outside of quotes, or into lines. Blank pieces are dropped. */
juce::StringArray TestFileCase::splitTokens (const juce::String& text, const juce::String& separator)
{
    juce::StringArray pieces;

    if (separator.isEmpty())
        pieces.addLines (text);
    else
        pieces.addTokens (text, separator, "\"");

    // Goes backwards, so that a removal doesn't shift the pieces still to be looked at. Dropping
    // blanks is also what lets "a::b", cut at each colon, give just a and b.
    for (int i = pieces.size(); --i >= 0;)
        if (pieces[i].trim().isEmpty())
            pieces.remove (i);

    return pieces;
}

void TestFileCase::parseMetadata()
{
    try
    {
        const auto header = code.fromFirstOccurrenceOf ("BEGIN_TEST_DATA", false, false).upToFirstOccurrenceOf ("END_TEST_DATA", false, false);
        const auto lines = splitTokens (header, {});
        // The keys are case-sensitive. A key that isn't there reads as an empty text, which the
        // parse methods below treat as missing.
        juce::StringPairArray values (false);

        if (lines.isEmpty())
            throw juce::String ("Can't find metadata");

        for (const auto& line : lines)
        {
            const auto pieces = splitTokens (line, ":");

            // A colon within a value needs quotes, as in f: "a::b". A key with nothing after it is
            // illegal, because the blank piece was dropped; an empty value has to be written as
            // "".
            if (pieces.size() != 2)
                throw line + ": Illegal line";

            values.set (pieces[0].trim(), pieces[1].trim());
        }

        // A test that isn't finished can be saved, too.
        if (const auto name = withoutQuotes (values["filename"]); name.isNotEmpty() && ! testFile.existsAsFile())
        {
            if (name.containsChar ('.'))
                throw juce::String ("Don't append file extension in output file name");

            // Characters such as slashes are taken out of the name, so the file lies directly in
            // the test folder.
            saveFile = getTestFolder().getChildFile (juce::File::createLegalFileName (name)).withFileExtension ("h");
        }

        // The signature has to come first: the inputs and the output are read according to its
        // types.
        parseSignature (values);
        parseInputs (values);
        expectedError = withoutQuotes (values["error"]);

        // A test that expects an error needs no output, and one that is given isn't read.
        if (expectedError.isEmpty())
            parseOutput (values);
    }
    catch (const juce::String& error)
    {
        result = juce::Result::fail (error);
    }
}

void TestFileCase::parseSignature (const juce::StringPairArray& values)
{
    for (const auto& name : splitTokens (withoutQuotes (values["f"]), ":"))
        function.id.push (name);

    // A missing or unknown type gives void, so a test can't call a function that returns nothing.
    const auto returnType = getTypeFromName (values["ret"]);

    if (returnType == Types::Void)
        throw juce::String ("Can't find return type in metadata");

    function.returnType = returnType;

    for (const auto& name : splitTokens (values["args"], " "))
    {
        const auto type = getTypeFromName (name.trim());

        if (type == Types::Void)
            throw "Can't parse argument type " + name;

        // The same name for each argument does no harm, since run() compares only the types and
        // then takes over the compiled function's own record.
        function.addArgument ("p1", type);
    }

    // callWithInputs() has cases for none, one and two.
    if (function.args.size() > 2)
        throw juce::String ("Tests can only call functions of up to two arguments");
}

void TestFileCase::parseInputs (const juce::StringPairArray& values)
{
    const auto pieces = splitTokens (values["input"], " ");

    // A function without arguments has to leave out the input line: even "" would count as one
    // piece.
    if (pieces.size() != (int) function.args.size())
        throw juce::String ("Input amount mismatch");

    for (int i = 0; i < pieces.size(); ++i)
    {
        const auto type = function.args[(size_t) i].type.typeId;

        if (type != Types::Block)
        {
            inputs.push_back (readNumber (pieces[i], type));
            continue;
        }

        double speed = 0.0;
        // Each buffer is allocated on its own, so the block values made before still point to
        // their samples when the vector grows.
        auto& buffer = *inputBuffers.emplace_back (std::make_unique<juce::AudioBuffer<float>>());
        olac::decodeBenchmark (buffer, getWaveFile (pieces[i]), speed);
        inputs.push_back (makeBlock (buffer));
    }
}

void TestFileCase::parseOutput (const juce::StringPairArray& values)
{
    const auto text = withoutQuotes (values["output"]);
    const auto type = function.returnType.typeId;

    if (type != Types::Block)
    {
        expectedResult = readNumber (text, type);
        return;
    }

    try
    {
        double speed = 0.0;
        olac::decodeBenchmark (expectedBuffer, getWaveFile (text), speed);
        expectedResult = makeBlock (expectedBuffer);
    }
    catch (const juce::String&)
    {
        // The wave file couldn't be read, so the test may be one that creates it. reportBlock()
        // writes the last input buffer, so there must be one.
        if (inputBuffers.empty())
            throw juce::String ("Must supply input buffer");

        if (text.isEmpty())
            throw juce::String ("Can't find the name of the output file");

        waveFileToCreate = getWaveFile (text);

        // A program of somebody else must not overwrite files.
        if (waveFileToCreate.exists() || ! waveFileToCreate.isAChildOf (getWaveFile ({})))
        {
            // A file that exists but can't be read is an error, and so is a name such as "../x"
            // that leads out of the wave folder. The message from reading is passed on, and no
            // file is left to be created.
            waveFileToCreate = juce::File();
            throw;
        }
    }
}

//==============================================================================
juce::Result TestFileCase::run()
{
    if (result.failed())
        return result;

    Compiler compiler (memory);
    compiler.setDebugHandler (debugHandler);
    const auto compiledProgram = compiler.compileToFunctionClass (code);
    result = compiler.getCompileResult();

    // A failed compile can be what the test wants. If no error was expected, the message is
    // compared with an empty text and so gets reported.
    if (result.failed())
        return checkErrorMessage (expectedError);

    // Keeps the compiled class alive, because the function's record may only be called while it
    // exists.
    program = compiledProgram;

    assembly = compiler.getAssemblyCode();
    const auto compiled = program->getFunction (function.id);
    std::vector<Types::TypeId> types;

    for (const auto& argument : function.args)
        types.push_back (argument.type.typeId);

    // Must come before the call: callWithInputs() picks the C++ types of the call from the record
    // and reads the inputs by them.
    if (! compiled.matchesReturnAndArgumentTypes (function.returnType.typeId, types))
        return result = juce::Result::fail ("Compiled function doesn't match test data");

    // Until now this was only the description from the header; from here on it can be called.
    function = compiled;
    call();

    // The compile succeeded although an error was expected. The message is empty here, so the
    // comparison reports a difference.
    if (expectedError.isNotEmpty())
        return checkErrorMessage (expectedError);

    return function.returnType.typeId == Types::Block ? reportBlock() : reportNumber();
}

// Turns types known only at run time into the C++ types of a call. Each `with` picks the type of
// one argument and hands the value to the next step: for a float and an int, the outer one
// supplies `a` as a float, the inner one `b` as an int, and then the function is called with both.
template <typename Result>
static Result callWithInputs (const FunctionEntry& f, std::vector<TypedValue>& inputs)
{
    const auto with = [&] (size_t index, auto&& next) -> Result
    {
        auto& value = inputs[index];

        switch (f.args[index].type.typeId)
        {
            case Types::Float:      return next (value.toFloat());
            case Types::Double:     return next (value.toDouble());
            case Types::Integer:    return next (value.toInt());
            // A block goes by its address, so the program works on the value in `inputs` and on
            // the samples it points to.
            default:                return next (&value);
        }
    };

    if (f.args.empty())
        return f.call<Result>();

    if (f.args.size() == 1)
        return with (0, [&] (auto a) { return f.call<Result> (a); });

    return with (0, [&] (auto a) { return with (1, [&] (auto b) { return f.call<Result> (a, b); }); });
}

void TestFileCase::call()
{
    switch (function.returnType.typeId)
    {
        case Types::Float:      actualResult = TypedValue (callWithInputs<float> (function, inputs)); break;
        case Types::Double:     actualResult = TypedValue (callWithInputs<double> (function, inputs)); break;
        case Types::Integer:    actualResult = TypedValue (callWithInputs<int> (function, inputs)); break;

        default:
        {
            const auto* const block = callWithInputs<const TypedValue*> (function, inputs);
            // Takes over where the samples are, not the samples themselves. A null pointer becomes
            // an empty block, which compareBlocks() can handle without a case of its own.
            actualResult = block != nullptr ? TypedValue (block->getSamples(), block->getNumSamples()) : TypedValue (nullptr, 0);
            break;
        }
    }
}

//==============================================================================
juce::Result TestFileCase::checkErrorMessage (const juce::String& expected) const
{
    const auto message = result.getErrorMessage();

    if (unitTest != nullptr)
    {
        // The unit test records the outcome, so the compile's own result is returned even if the
        // message is the expected one. Without a unit test, an expected error turns into success
        // below.
        unitTest->expectEquals<juce::String> (message, expected, testFile.getFileName());
        return result;
    }

    if (message == expected)
        return juce::Result::ok();

    return juce::Result::fail ("FAIL: Expected message: " + expected + "\nActual message: " + (message.isEmpty() ? "[No error message]" : message));
}

juce::Result TestFileCase::reportBlock()
{
    if (waveFileToCreate != juce::File())
    {
        waveFileToCreate.getParentDirectory().createDirectory();
        // The program was given the address of these samples, so what it changed in place is in
        // the file. Nothing is compared in this run.
        olac::dumpToWavFile (*inputBuffers.back(), waveFileToCreate.getFullPathName());
        // Without a unit test this counts as a failure, so that nobody takes a new file for a
        // passed comparison.
        return unitTest != nullptr ? result : juce::Result::fail (waveFileToCreate.getFullPathName() + " was created");
    }

    const auto comparison = compareBlocks (expectedResult, actualResult);

    if (unitTest == nullptr)
        return comparison;

    unitTest->expect (comparison.wasOk(), testFile.getFileName() + ": " + comparison.getErrorMessage());
    return result;
}

juce::Result TestFileCase::reportNumber() const
{
    const auto expected = expectedResult.toString(), actual = actualResult.toString();

    if (unitTest != nullptr)
    {
        // Here the texts of both numbers must be equal, while the comparison below allows a small
        // difference.
        unitTest->expectEquals<juce::String> (actual, expected, testFile.getFileName());
        return result;
    }

    // Whole numbers must match exactly. For the others 0.5 and 0.50005 are equal, as they differ
    // by less than 0.0001. A result that is not a number fails, because no comparison with it is
    // true.
    const auto isEqual = expectedResult.getType() == Types::Integer ? expectedResult.toInt() == actualResult.toInt()
                       : expectedResult.getType() == Types::Float   ? std::abs (expectedResult.toFloat() - actualResult.toFloat()) < 0.0001f
                                                                    : std::abs (expectedResult.toDouble() - actualResult.toDouble()) < 0.0001;

    return isEqual ? juce::Result::ok() : juce::Result::fail ("FAIL: Expected: " + expected + ", Actual: " + actual);
}

juce::Result TestFileCase::compareBlocks (const TypedValue& expected, const TypedValue& actual)
{
    if (expected.getType() != Types::Block)
        return juce::Result::fail ("Expected type not a block");

    if (actual.getType() != Types::Block)
        return juce::Result::fail ("Actual type not a block");

    // The loop reads both blocks with one index, so the lengths have to be equal first.
    if (expected.getNumSamples() != actual.getNumSamples())
        return juce::Result::fail ("size mismatch. Expected: " + juce::String (expected.getNumSamples()) + ", Actual: " + juce::String (actual.getNumSamples()));

    for (int i = 0; i < expected.getNumSamples(); ++i)
    {
        // The limit is -80 dB for each single sample: a difference of 0.00005 is about -86 dB and
        // passes, one of 0.001 is -60 dB and fails. The first sample beyond it ends the
        // comparison.
        const auto e = expected.getSamples()[i], a = actual.getSamples()[i], difference = e - a;

        // A difference that is no number is one, too.
        if (const auto level = 20.0f * std::log10 (std::abs (difference)); difference != 0.0f && ! (level <= -80.0f))
            return juce::Result::fail ("Delta at [" + juce::String (i) + "]: " + juce::String (level, 1) + " dB. Actual value: " + juce::String (a, 4)
                                       + ", Expected value: " + juce::String (e, 4));
    }

    return juce::Result::ok();
}

//==============================================================================
OrvaJITUnitTest::OrvaJITUnitTest() : juce::UnitTest ("OrvaJIT UnitTest")
{
}

void OrvaJITUnitTest::runTest()
{
    beginTest ("Testing files from test directory");
    const auto files = TestFileCase::getTestFolder().findChildFiles (juce::File::findFiles, true, "*.h");
    logMessage ("Found " + juce::String (files.size()) + " files to test");

    // Shared by all the files, so the optimization passes are added just once.
    GlobalScope memory;

    for (const auto& pass : optimizations)
        memory.addOptimizationPass (pass);

    // The name can be given with or without its extension: "gain" selects gain.h, in whichever
    // subfolder it lies.
    const auto soloName = soloFile.isEmpty() || soloFile.endsWith (".h") ? soloFile : soloFile + ".h";

    for (const auto& file : files)
    {
        if (soloName.isNotEmpty() && file.getFileName() != soloName)
            continue;

        const auto numTypesBefore = ComplexType::numInstances.load();
        // The test case is a temporary that ends with this statement, so the types it held are
        // gone before they are counted again.
        TestFileCase (this, memory, file).run();

        if (const auto numLeaked = ComplexType::numInstances - numTypesBefore; numLeaked != 0)
            expect (false, file.getFileName() + " leaked " + juce::String (numLeaked) + " complex types");
    }
}

// The base class adds each object to JUCE's list of unit tests, so this one only has to exist for
// a runner to find it.
static OrvaJITUnitTest orvaJITUnitTest;

} // namespace snex::jit
