/*
 * Builds the arguments of a function, compares its signature with others and prints it. The
 * comparisons differ in strictness: matchesArgumentTypes() asks whether given values can be
 * passed, matchesSignature() whether two functions take the same types, and
 * matchesReturnAndArgumentTypes() adds what a call from native code needs.
 */
#include "snex/types/FunctionEntry.h"

#include <algorithm>

namespace snex::jit
{

void FunctionEntry::addArgument (const juce::Identifier& name, const TypeDescriptor& type)
{
    // The function's id must be set first, since the argument's is derived from it: "value" of
    // Console::print becomes Console::print::value.
    args.emplace_back (id.getChildId (name), type);
}

SymbolRecord FunctionEntry::makeUnnamedArgument (int index, Types::TypeId type) const
{
    SymbolRecord argument (id.getChildId ("Param" + juce::String (index)), type);
    argument.resolved = true;
    return argument;
}

void FunctionEntry::setDescription (const juce::String& text, const juce::StringArray& argumentNames)
{
    description = text;

    // A StringArray gives an empty string beyond its end, so with too few names the remaining
    // arguments keep theirs. A new name replaces the whole path, which leaves just "value".
    for (int i = 0; i < (int) args.size(); ++i)
        if (argumentNames[i].isNotEmpty())
            args[(size_t) i].id = NamespacedIdentifier (argumentNames[i]);
}

SymbolRecord FunctionEntry::getArgument (int index) const
{
    return juce::isPositiveAndBelow (index, args.size()) ? args[(size_t) index] : SymbolRecord();
}

bool FunctionEntry::matchesArgumentTypes (const std::vector<TypeDescriptor>& types) const
{
    // With both ends given, std::equal also fails on a different number of arguments. Complex
    // types must agree as a whole; for others the type id is enough, so references and const play
    // no part.
    return std::equal (args.begin(), args.end(), types.begin(), types.end(), [] (const auto& argument, const auto& given)
    {
        const auto takesAnything = argument.type.isDynamic() || argument.type.isVoid();
        return takesAnything || (argument.type.isComplex() ? argument.type.isSameTypeAs (given) : argument.type.typeId == given.typeId);
    });
}

bool FunctionEntry::matchesSignature (const FunctionEntry& other, bool checkReturnType) const
{
    if (checkReturnType && ! returnType.isSameTypeAs (other.returnType))
        return false;

    return std::equal (args.begin(), args.end(), other.args.begin(), other.args.end(),
                       [] (const auto& a, const auto& b) { return a.type.isSameTypeAs (b.type); });
}

bool FunctionEntry::matchesReturnAndArgumentTypes (Types::TypeId expectedReturnType, const std::vector<Types::TypeId>& types) const
{
    // A scalar taken by reference expects an address where the caller would pass a value, so such
    // a function is refused even if the type ids agree.
    const auto takesReference = std::any_of (args.begin(), args.end(), [] (const auto& argument) { return argument.type.isRef && ! argument.type.isComplex(); });
    return ! takesReference && returnType.typeId == expectedReturnType && matchesArgumentTypes ({ types.begin(), types.end() });
}

juce::String FunctionEntry::getSignature (const juce::StringArray& argumentNames) const
{
    juce::StringArray templateTexts, argumentTexts;

    for (const auto& parameter : templateParameters)
        templateTexts.add (parameter.isConstant() ? juce::String (parameter.constant) : parameter.type.toString());

    for (int i = 0; i < (int) args.size(); ++i)
    {
        const auto& argument = args[(size_t) i];
        // A name passed in goes before the argument's own. Without either, only the type is
        // printed.
        const auto name = argumentNames[i].isNotEmpty() ? argumentNames[i] : argument.id.toString();
        argumentTexts.add (argument.type.toString() + (name.isEmpty() ? "" : " " + name));
    }

    return returnType.toString() + " " + id.toString()
           + (templateTexts.isEmpty() ? "" : "<" + templateTexts.joinIntoString (", ") + ">")
           + "(" + argumentTexts.joinIntoString (", ") + ")";
}

} // namespace snex::jit
