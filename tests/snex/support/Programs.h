#pragma once

#include <doctest/doctest.h>
#include "snex/runtime/GlobalScope.h"
#include "tests/snex/support/TreeWalker.h"

namespace snex::test
{

/** A compiled program with the global scope that it needs. */
struct Program
{
    explicit Program (const juce::String& code, const juce::StringArray& optimizationPasses = {});

    /** Calls a function of numbers in machine code. */
    jit::TypedValue call (const juce::String& function, const std::vector<jit::TypedValue>& arguments) const;

    /** Calls it the slow way. The result must be the same, and so must the class data be. */
    jit::TypedValue walk (const juce::String& function, const std::vector<jit::TypedValue>& arguments);

    juce::String getError() const       { return compiler.getCompileResult().getErrorMessage(); }

    jit::GlobalScope scope;
    jit::Compiler compiler;
    jit::JitCompiledFunctionClass::Ptr functionClass;
    std::unique_ptr<TreeWalker> walker;
};

/** No passes, each one alone, and all. */
const std::vector<juce::StringArray>& getPassSets();

/** A program whose function "f" gets one number, and what it must return: as a text, or the compiler's message. */
struct Example
{
    juce::String code;
    jit::TypedValue argument;
    juce::String result;
};

/** All that LanguageTests.cpp has. */
std::vector<Example> getExamples();

/** Runs all of them with all sets of passes. */
void check (const std::vector<Example>&);

/** Programs and the messages that they must end in. */
void checkErrors (const std::vector<std::pair<juce::String, juce::String>>&);

} // namespace snex::test
