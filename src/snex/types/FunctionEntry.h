#pragma once

#include <cmath>
#include "snex/types/Inliner.h"
#include "snex/types/SymbolRecord.h"

namespace snex::jit
{

/** A function that can be called: its signature, where its code is, and what replaces a call of it. */
struct FunctionEntry
{
    /** Appends an argument that is called like a child of the function. */
    void addArgument (const juce::Identifier& name, const TypeDescriptor&);

    /** An argument called "Param" and the index. Append it to `args`. */
    SymbolRecord makeUnnamedArgument (int index, Types::TypeId) const;

    /** Sets the help text and names the arguments. */
    void setDescription (const juce::String& text, const juce::StringArray& argumentNames);

    /** The argument at that index, or one that names nothing. */
    SymbolRecord getArgument (int index) const;

    /** Whether values of these types can be passed. Arguments without a type take anything; nothing is converted. */
    bool matchesArgumentTypes (const std::vector<TypeDescriptor>&) const;

    /** Whether both take the same types. Names, "const" and "&" don't matter. */
    bool matchesSignature (const FunctionEntry& other, bool checkReturnType = true) const;

    /** The same for functions that native code can call with scalars. Programs may take these by reference, which is something else. */
    bool matchesReturnAndArgumentTypes (Types::TypeId returnType, const std::vector<Types::TypeId>& argumentTypes) const;

    /** Such as "float Console::print(float value)". */
    juce::String getSignature (const juce::StringArray& argumentNames = {}) const;

    /** Whether a call can be made or inlined. */
    bool isCallable() const noexcept        { return function != nullptr || inliner != nullptr; }

    explicit operator bool() const noexcept { return function != nullptr; }

    /** Calls the function, which must exist and take exactly these types. */
    template <typename Result = void, typename... Args>
   #if JUCE_CLANG
    __attribute__ ((no_sanitize ("function")))      // it is told the type of the object
   #endif
    Result call (Args... arguments) const
    {
        if (object != nullptr)
            return callWith<Result> (object, arguments...);

        return reinterpret_cast<Result (*) (Args...)> (function) (arguments...);
    }

    /** The same for a compiled function and another block of class data. */
    template <typename Result = void, typename... Args>
   #if JUCE_CLANG
    __attribute__ ((no_sanitize ("function")))
   #endif
    Result callWith (void* classData, Args... arguments) const
    {
        return reinterpret_cast<Result (*) (void*, Args...)> (function) (classData, arguments...);
    }

    juce::String description;
    NamespacedIdentifier id;

    /** Comes before the arguments unless it is null: the native object, or the class data of a compiled function. */
    void* object = nullptr;

    void* function = nullptr;

    /** The function was compiled from a program. Compiled code then passes its own class data in place of `object`. */
    bool isCompiled = false;

    /** How long a call of a compiled function takes, in steps of a simple operation. Loops end, and no function calls itself, but a few loops in each
        other go on for years: who calls a function where nobody can stop it, looks here first. */
    double numSteps = 0.0;

    /** Of those, loops over the samples of a block count as this many turns: how many there are shows only when the program runs. So many of them lie in
        each other. */
    static constexpr int countedBlockSize = 256;
    int numBlockLoops = 0;

    /** The same for blocks of that size. */
    double getNumSteps (int blockSize) const noexcept    { return numSteps * std::pow (std::max (1.0, static_cast<double> (blockSize) / countedBlockSize), numBlockLoops); }

    /** About how many of them a processor takes in a second. */
    static constexpr double stepsPerSecond = 1.0e10;

    TypeDescriptor returnType;
    std::vector<TemplateParameter> templateParameters;
    std::vector<SymbolRecord> args;

    /** Stands beside the call in assembly listings. */
    juce::String callText;

    Inliner::Ptr inliner;
};

} // namespace snex::jit
