#include "studio/code/ScriptModuleHolder.h"

#include "base/text/RegexFunctions.h"
#include "core/controller/CodeHandler.h"
#include "core/controller/MainController.h"

namespace orva
{

ScriptModuleHolder::ScriptModuleHolder (EditedInstrument& i, JavascriptProcessor& m,
                                        std::function<void (const DebugableObjectBase::Location&)> show)
    : ApiComponentBase (&m), instrument (i), module (m), showPlace (std::move (show)),
      actions (instrument, m, [this] (const juce::String& fileName) { showPlace ({ fileName, 0 }); })
{
}

/** Tables of pools write into it. */
void ScriptModuleHolder::noteActiveEditor (JavascriptCodeEditor* editor, int)
{
    dynamic_cast<Processor&> (module).getController()->getCodeHandler().lastActiveEditor = editor;
}

/** Where the code declares a name, or -1. */
static int findDeclaration (const juce::String& code, const juce::String& namespaceName, const juce::String& name)
{
    if (name.isEmpty())
        return -1;

    const auto find = [&] (int start, const juce::String& keyword, const juce::String& declared)
    {
        const auto groups = RegexFunctions::getFirstMatch ("\\b" + keyword + "\\s+(" + declared + "\\b[\\s\\S]*)", code.substring (start));
        return groups.isEmpty() ? -1 : code.length() - groups.strings.getLast().length();
    };

    const auto start = namespaceName.isEmpty() ? 0 : find (0, "namespace", namespaceName);
    return start < 0 ? -1 : find (start, "(const|function|global|local|namespace|reg|var)", name);
}

void ScriptModuleHolder::gotoDefinition (const juce::String& token, const juce::String& namespaceName)
{
    const auto words = juce::StringArray::fromTokens (token, ".[]\"", {});      // "Pages.show", "knob.set" or "list[i]"
    const std::pair<juce::String, juce::String> names[] { { words[0], words[1] }, { namespaceName, words[0] }, { {}, words[0] } };
    auto texts = instrument.getIncludedFiles();
    texts.insert (texts.begin(), { {}, &instrument.getScript (module) });

    for (const auto& [space, name] : names)
        for (const auto& [fileName, document] : texts)
            if (const auto place = findDeclaration (document->getAllContent(), space, name); place >= 0)
                return showPlace ({ fileName, place });
}

} // namespace orva
