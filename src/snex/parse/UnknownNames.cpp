/*
 * Finds advice for a C++ name among the functions of Math and in a fixed table of hints.
 * SymbolParser asks for it after a name has failed to resolve, and keeps the handler's error when
 * the result is empty.
 */
#include "snex/parse/UnknownNames.h"

#include "snex/library/MathFunctions.h"

namespace snex::jit
{

static juce::String findMathFunction (const juce::String& name)
{
    // "fabsf" becomes "abs" by this line. "sinf" stays as it is, and the loop tries it first in
    // full and then as "sin". "tgamma" becomes empty, which the loop passes over.
    const juce::String known = name == "fabs" || name == "fabsf" ? "abs" : name == "clamp" || name == "jlimit" ? "range" : name == "tgamma" ? "" : name;

    for (const auto& candidate : { known, known.dropLastCharacters (known.endsWithChar ('f') ? 1 : 0) })
        if (candidate.isNotEmpty() && MathFunctions::getInstance().hasFunction (NamespacedIdentifier ("Math").getChildId (candidate)))
            return "Math." + candidate;

    return name == "M_PI" ? "Math.PI" : juce::String();
}

juce::String getMessageForCppName (const NamespacedIdentifier& id)
{
    struct Hint { const char* name; const char* instead; };

    static constexpr Hint hints[]
    {
        { "while", "for (auto& s : samples), which goes through all elements of a span or a block" },
        { "do", "for (auto& s : samples), which goes through all elements of a span or a block" },
        { "switch", "if and else" },
        { "static_cast", "(float)x" },
        { "unsigned", "int" }, { "long", "int" }, { "short", "int" }, { "char", "int" }, { "size_t", "int" }, { "int32_t", "int" }, { "uint32_t", "int" }, { "int64_t", "int" }, { "uint64_t", "int" },
        { "this", "the name of the member alone" },
        { "enum", "static const int for each name" },
        { "template", "a function for each type" },
    };

    const auto name = id.id.toString();
    const auto isStandard = ! id.namespaces.empty() && id.namespaces.front().toString() == "std";
    auto instead = findMathFunction (name);

    // An entry of the table replaces what the search in Math has found.
    for (const auto& hint : hints)
        if (name == hint.name)
            instead = hint.instead;

    // A name from std gets a message even without advice, such as "There is no std::vector".
    if (instead.isEmpty() && ! isStandard)
        return {};

    return "There is no " + (isStandard ? "std::" : juce::String()) + name + (instead.isNotEmpty() ? ": write " + instead : juce::String());
}

} // namespace snex::jit
