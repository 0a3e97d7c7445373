#include "studio/code/ScriptApiTree.h"

#include "scripting/engine/lang/Error.h"
#include "scripting/engine/lang/TokenIterator.h"
#include "studio/HelpData.h"

namespace orva
{

/** From a line such as "int playNote(noteNumber, velocity): Starts a note" */
static juce::ValueTree createFunction (const juce::String& line)
{
    constexpr int functionRow = 5;      // its badge is that of the script's own functions

    const auto declaration = line.upToFirstOccurrenceOf ("): ", false, false) + ")";
    const auto typeAndName = juce::StringArray::fromTokens (declaration.upToFirstOccurrenceOf ("(", false, false), false);

    return { "method", { { "name", typeAndName[typeAndName.size() - 1] },
                         { "arguments", declaration.fromFirstOccurrenceOf ("(", true, false) },
                         { "returnType", typeAndName.size() > 1 ? typeAndName[0] : juce::String() },
                         { "description", line.substring (declaration.length() + 2) },
                         { "typenumber", functionRow } } };
}

juce::ValueTree createScriptApiTree()
{
    juce::ValueTree tree ("Api");
    std::vector<juce::ValueTree> classes;       // of the present section

    for (const auto& line : juce::StringArray::fromLines (juce::String::fromUTF8 (help::scriptFunctions.data)))
    {
        if (line.startsWithChar ('['))
        {
            auto names = juce::StringArray::fromTokens (line.removeCharacters ("[]"), false);
            const auto areKindsOfValues = names[0] == "any";
            names.removeString ("any");
            classes.clear();

            for (const auto& name : names)
            {
                classes.push_back (tree.getOrCreateChildWithName (name, nullptr));

                if (areKindsOfValues)
                    classes.back().setProperty ("isKindOfValue", true, nullptr);
            }
        }
        else if (line.isNotEmpty() && ! line.startsWith ("//"))
        {
            for (auto& described : classes)
                described.appendChild (createFunction (line), nullptr);
        }
    }

    return tree;
}

juce::String findUnknownContentFunction (const juce::String& code, const juce::String& fileName)
{
    namespace Types = script::TokenTypes;
    static const auto known = createScriptApiTree().getChildWithName ("Content");

    try
    {
        for (script::TokenIterator tokens (code, fileName); tokens.currentType != Types::eof;)
        {
            const auto isContent = tokens.currentType == Types::identifier && tokens.currentValue == "Content";
            tokens.skip();

            if (! isContent || ! tokens.matchIf (Types::dot) || tokens.currentType != Types::identifier)
                continue;

            const auto name = tokens.currentValue.toString();
            const script::Error error ("Content has no function '" + name + "'", tokens.location);
            tokens.skip();

            if (tokens.currentType == Types::openParen && ! known.getChildWithProperty ("name", name).isValid())
                return error.getLocationString() + ": " + error.message;
        }
    }
    catch (const script::Error&) {}     // the compiler tells it

    return {};
}

} // namespace orva
