#include "tests/snex/support/Programs.h"

#include "snex/library/SnexObjectDatabase.h"

namespace snex::test
{

using namespace jit;

static GlobalScope& withPasses (GlobalScope& scope, const juce::StringArray& passes)
{
    for (const auto& pass : passes)
        scope.addOptimizationPass (pass);

    return scope;
}

static const juce::String& registerLibrary (Compiler& compiler, const juce::String& code)
{
    SnexObjectDatabase::registerObjects (compiler);
    return code;
}

Program::Program (const juce::String& code, const juce::StringArray& passes)
    : compiler (withPasses (scope, passes)), functionClass (compiler.compileToFunctionClass (registerLibrary (compiler, code)))
{
    if (compiler.getSyntaxTree() != nullptr)
        walker = std::make_unique<TreeWalker> (*compiler.getSyntaxTree(), functionClass->getData());
}

template <typename Result>
static TypedValue callWith (const FunctionEntry& f, const TypedValue& a)
{
    switch (a.getType())
    {
        case Types::Float:      return TypedValue (f.call<Result> (a.toFloat()));
        case Types::Double:     return TypedValue (f.call<Result> (a.toDouble()));
        default:                return TypedValue (f.call<Result> (a.toInt()));
    }
}

TypedValue Program::call (const juce::String& name, const std::vector<TypedValue>& arguments) const
{
    const auto function = functionClass->getFunction (NamespacedIdentifier (name));
    REQUIRE (function);
    REQUIRE (arguments.size() == 1);

    switch (function.returnType.typeId)
    {
        case Types::Float:      return callWith<float> (function, arguments[0]);
        case Types::Double:     return callWith<double> (function, arguments[0]);
        case Types::Integer:    return callWith<int> (function, arguments[0]);
        default:                return {};
    }
}

TypedValue Program::walk (const juce::String& name, const std::vector<TypedValue>& arguments)
{
    return walker->call (name, arguments);
}

const std::vector<juce::StringArray>& getPassSets()
{
    static const std::vector<juce::StringArray> sets
    {
        {}, { "ConstantFolding" }, { "DeadCodeElimination" }, { "Inlining" }, { "BinaryOpOptimisation" },
        { "ConstantFolding", "DeadCodeElimination", "Inlining", "BinaryOpOptimisation" }
    };

    return sets;
}

void check (const std::vector<Example>& examples)
{
    for (const auto& [code, argument, result] : examples)
    {
        for (const auto& passes : getPassSets())
        {
            INFO (code, "\nwith ", passes.joinIntoString (", "));
            Program program (code, passes);

            if (program.getError().isNotEmpty())
            {
                CHECK (program.getError() == result);
                continue;
            }

            CHECK (program.walk ("f", { argument }).toString() == result);

            if (program.functionClass->getFunction (NamespacedIdentifier ("f")))
                CHECK (program.call ("f", { argument }).toString() == result);
        }
    }
}

void checkErrors (const std::vector<std::pair<juce::String, juce::String>>& examples)
{
    for (const auto& [code, message] : examples)
    {
        for (const auto& passes : getPassSets())
        {
            INFO (code, "\nwith ", passes.joinIntoString (", "));
            CHECK (Program (code, passes).getError() == message);
        }
    }
}

} // namespace snex::test
