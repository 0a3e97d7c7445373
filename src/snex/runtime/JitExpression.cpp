/*
 * Wraps a formula in a program with one function, get(), and has it compiled, searched for
 * warnings or written as C++. All three ways go through writeProgram(), which first turns whole
 * numbers into doubles, so they work on the same text. The constructor compiles into the object's
 * own `memory` and keeps `obj`, because `f` may be called only while the compiled class exists.
 * The static methods use a scope that ends with the call.
 */
#include "snex/runtime/JitExpression.h"

#include "snex/runtime/Compiler.h"
#include "snex/text/TokenIterator.h"

namespace snex
{

static juce::String writeWithDoubles (const juce::String& expression)
{
    const jit::CodeLocation start (expression);
    juce::String result;

    // Mistakes in the text are told by the compiler.
    try
    {
        jit::ParserHelpers::TokenIterator token (start);
        auto written = start.location;

        while (token.currentType != jit::Token::eof)
        {
            if (token.currentType != jit::Token::literal)
            {
                token.skip();
                continue;
            }

            const auto place = token.location.location;

            if (const auto value = token.parseLiteral(); value.getType() == Types::Integer)
            {
                const juce::CharPointer_UTF8 end (token.getEndOfPreviousToken());
                const juce::String digits (place, end);         // there may be too many for a whole number
                // Digits are copied as text, so 3000000000 becomes 3000000000.0 without passing
                // through an int. A number that starts with 0 is written from its parsed value: 0
                // becomes 0.0.
                result << juce::String (written, place) << (digits.startsWithChar ('0') ? juce::String (value.toInt()) : digits) << ".0";
                written = end;
            }
        }

        return result << juce::String (written);
    }
    catch (const jit::CodeLocation::Error&)
    {
        return expression;
    }
}

static constexpr auto programStart = "double get(double input){ return ", programEnd = ";}";

static juce::String writeProgram (const juce::String& expression)
{
    return programStart + writeWithDoubles (expression) + programEnd;
}

JitExpression::JitExpression (const juce::String& expression, jit::DebugHandler* debugHandler)
{
    jit::Compiler compiler (memory);
    obj = jit::JitObject (compiler.compileToFunctionClass (writeProgram (expression)));
    errorMessage = compiler.getCompileResult().getErrorMessage();

    // After an error `f` stays empty, so isValid() is false and getValue() hands the input back.
    if (errorMessage.isNotEmpty())
        return;

    f = obj.getFunction ("get");
    memory.addDebugHandler (debugHandler);
}

juce::StringArray JitExpression::findWarnings (const juce::String& expression)
{
    jit::GlobalScope scope;
    std::vector<jit::CompilerWarning> warnings;
    jit::Compiler (scope).compileToFunctionClass (writeProgram (expression), warnings);

    juce::StringArray texts;

    for (const auto& warning : warnings)
        texts.add (warning.message);

    return texts;
}

juce::String JitExpression::writeAsCpp (const juce::String& expression)
{
    jit::GlobalScope scope;
    const auto program = jit::Compiler (scope).writeAsCpp (writeProgram (expression));
    // If the head isn't found, the first cut leaves an empty text. The second one cuts at the last
    // end mark, so an earlier one would stay.
    return program.fromFirstOccurrenceOf (programStart, false, false).upToLastOccurrenceOf (programEnd, false, false);
}

} // namespace snex
