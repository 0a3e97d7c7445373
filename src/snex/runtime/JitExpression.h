#pragma once

#include "snex/runtime/GlobalScope.h"
#include "snex/runtime/JitCompiledFunctionClass.h"

namespace snex
{

/** A formula of one number, called "input". It never changes: make a new one for another text.

    The input is a double, and so are all numbers in the formula: "input * 2" is no product of whole numbers. */
class JitExpression final : public juce::ReferenceCountedObject
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<JitExpression>;

    /** The handler gets what the formula prints. */
    explicit JitExpression (const juce::String& expression, jit::DebugHandler* = nullptr);

    bool isValid() const noexcept                   { return f.function != nullptr; }
    const juce::String& getErrorMessage() const noexcept    { return errorMessage; }

    /** The places that C++ would compute otherwise, with the text to write instead. */
    static juce::StringArray findWarnings (const juce::String& expression);

    /** The formula as C++ has to read it to do the same, or nothing when it is invalid. */
    static juce::String writeAsCpp (const juce::String& expression);

    /** Any thread. An invalid formula changes nothing. */
    double getValue (double input) const noexcept   { return isValid() ? f.call<double> (input) : input; }

private:
    juce::String errorMessage;
    jit::GlobalScope memory;
    jit::JitObject obj;
    jit::FunctionEntry f;
};

} // namespace snex
