#include <iostream>
#include <juce_events/juce_events.h>
#include "snex/testing/TestFileCase.h"

int main (int argc, char** argv)
{
    juce::ScopedJuceInitialiser_GUI juce;
    juce::StringArray names;

    for (int i = 1; i < argc; ++i)
        names.add (juce::CharPointer_UTF8 (argv[i]));

    const auto showsCode = names.contains ("-a");
    names.removeString ("-a");

    if (names.isEmpty())
    {
        std::cerr << "snex_test [-a] FILE...     runs the programs as their headers say; -a shows the machine code\n"
                     "                           Audio files lie in \"wave_files\" beside the first program.\n";
        return 2;
    }

    const auto folder = juce::File::getCurrentWorkingDirectory();
    snex::jit::TestFileCase::setTestFolder (folder.getChildFile (names[0]).getParentDirectory());
    int numFailures = 0;

    for (const auto& name : names)
    {
        for (const auto isOptimised : { false, true })
        {
            snex::jit::GlobalScope memory;

            if (isOptimised)
                for (const auto* const pass : { "ConstantFolding", "DeadCodeElimination", "Inlining", "BinaryOpOptimisation" })
                    memory.addOptimizationPass (pass);

            snex::jit::TestFileCase test (memory, folder.getChildFile (name).loadFileAsString());
            const auto result = test.run();
            numFailures += result.failed() ? 1 : 0;
            std::cout << name << (isOptimised ? ", optimised: " : ": ") << (result.wasOk() ? "ok" : result.getErrorMessage()) << "\n";

            if (showsCode)
                std::cout << test.assembly << "\n";
        }
    }

    return numFailures == 0 ? 0 : 1;
}
