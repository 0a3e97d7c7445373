#include "studio/code/ScriptApiTree.h"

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

} // namespace orva
